// The formats, in the order in which files are tried on them.
#include "libtvk/core/formattable.h"

#include <algorithm>
#include <mutex>

#include "libtvk/core/io/files.h"

// Each module ends with its rows. Add a module to this list and to the table below, which fixes the order.
// clang-format off
extern const FormatRows
    jpegFormats,
    jpegMacFormats,
    mpoFormats,
    psdFormats,
    tiffFormats,
    pngFormats,
    gifFormats,
    bmpFormats,
    targaFormats,
    iffFormats,
    pcxFormats,
    icoFormats,
    pictFormats,
    xpmFormats,
    pnmFormats,
    pamFormats,
    xbmFormats,
    ddsFormats,
    pcdFormats,
    bioradFormats,
    kroFormats,
    jpegXrFormats,
    jp2kFormats,
    webpFormats,
    ghostscriptFormats,
    jpegLsFormats,
    heifFormats,
    avifFormats,
    flifFormats,
    exrFormats,
    rawzorFormats,
    programFormats,
    packJpgFormats,
    jpegInsideFormats;

namespace {

const FormatRows* const modules[] = {
    &jpegFormats,
    &jpegMacFormats,
    &mpoFormats,
    &psdFormats,
    &tiffFormats,
    &pngFormats,
    &gifFormats,
    &bmpFormats,
    &targaFormats,
    &iffFormats,
    &pcxFormats,
    &icoFormats,
    &pictFormats,
    &xpmFormats,
    &pnmFormats,
    &pamFormats,
    &xbmFormats,
    &ddsFormats,
    &pcdFormats,
    &bioradFormats,
    &kroFormats,
    &jpegXrFormats,
    &jp2kFormats,
    &webpFormats,
    &ghostscriptFormats,
    &jpegLsFormats,
    &heifFormats,  // before the next, whose files it reads better
    &avifFormats,
    &flifFormats,
    &exrFormats,
    &rawzorFormats,
    &programFormats,  // its packed JPEG files before those of the next
    &packJpgFormats,
};
// clang-format on

// Left out unless all formats are wanted.
const FormatRows* const specialistModules[] = {
    nullptr,
};

// Takes files that any other reader may know better.
const FormatRows* const lastModule = &jpegInsideFormats;

std::mutex guard;
int users = 0;
FormatRows formats;

void addRows(const FormatRows* rows)
{
    if (!rows)
        return;
    for (const _tvk_format& row : *rows)
        if (!row.Init || row.Init())
            formats.push_back(row);
}

}  // namespace

void tvkInitLibraryEx(bool allFormats, const char* const*, int)
{
    const std::lock_guard<std::mutex> lock(guard);
    if (users++ > 0)
        return;
    for (const FormatRows* rows : modules)
        addRows(rows);
    if (allFormats)
        for (const FormatRows* rows : specialistModules)
            addRows(rows);
    addRows(lastModule);
}

void tvkExitLibrary()
{
    const std::lock_guard<std::mutex> lock(guard);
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

int tvkFormatGetIndex(const char* shortName)
{
    for (int i = 0; i < tvkCount(); ++i)
        if (!strcmp(formats[size_t(i)].Name, shortName))
            return i;
    return -1;
}
