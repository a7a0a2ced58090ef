// The rows of all formats that can be used on this machine.
#include "libtvk/core/formattable.h"

#include <algorithm>
#include <mutex>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/core/io/files.h"

namespace {

std::mutex guard;
// Calls of tvkInitLibraryEx that tvkExitLibrary has not matched yet; guard covers this count and
// the changes to formats.
int users = 0;
FormatRows formats;

}  // namespace

_tvk_format& _tvk_format::reads(tvkLoadFunction load)
{
    Load = std::move(load);
    return *this;
}

void tvkInitLibraryEx(bool allFormats, const char* const*, int)
{
    const std::lock_guard<std::mutex> lock(guard);
    // Only the first user fills the table, so a later call with another allFormats changes
    // nothing.
    if (users++ > 0)
        return;
    for (const _tvk_format& row : tvkModuleRows(allFormats))
        if (!row.Init || row.Init())
            formats.push_back(row);
}

void tvkExitLibrary()
{
    const std::lock_guard<std::mutex> lock(guard);
    // A surplus call returns here instead of taking the count below zero.
    if (users == 0 || --users > 0)
        return;
    for (const _tvk_format& row : formats)
        if (row.Exit)
            row.Exit();
    formats.clear();
    tvkRemoveTemporaryFolder();
}

const FormatRows& tvkFormats()
{
    return formats;
}

const _tvk_format* tvkFormatAt(int index)
{
    return index >= 0 && index < tvkCount() ? &formats[size_t(index)] : nullptr;
}

int tvkCount()
{
    return int(formats.size());
}

// Case matters here, and of two rows with the same name the first is found.
int tvkFormatGetIndex(const char* shortName)
{
    for (int i = 0; i < tvkCount(); ++i)
        if (!strcmp(formats[size_t(i)].Name, shortName))
            return i;
    return -1;
}
