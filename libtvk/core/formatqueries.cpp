// Queries about the supported formats.
#include <algorithm>

#include "libtvk/api/formats.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/metadata/infotexts.h"

namespace {

// The pattern is one entry of a comma-separated list and has no closing zero, hence the length. A
// question mark stands for exactly one character: "tif?" matches "tiff" but not "tif".
bool matches(const char* pattern, size_t length, const char* extension)
{
    for (size_t i = 0; i < length; ++i)
        if (!extension[i] || (pattern[i] != '?' && tvkLowerCase(pattern[i]) != tvkLowerCase(extension[i])))
            return false;
    return !extension[length];
}

}  // namespace

bool tvkHasExtension(const _tvk_format& format, const char* extension)
{
    for (const char* entry = format.Extensions; *entry;) {
        const size_t length = strcspn(entry, ",");
        // An empty entry would otherwise match an empty extension, which tvkExtensionOf returns
        // for a path without a dot.
        if (length > 0 && matches(entry, length, extension))
            return true;
        // Skips the comma only if there is one. In "jpg,jpeg" the first step is 4; after the last
        // entry the pointer rests on the closing zero, which ends the loop.
        entry += length + (entry[length] == ',');
    }
    return false;
}

const char* tvkExtensionOf(const char* path)
{
    // Dots in folder names must not count: "/a.b/file" gives an empty text, while "a.tar.gz" gives
    // "gz".
    const char* const slash = strrchr(path, '/');
    const char* const dot = strrchr(slash ? slash + 1 : path, '.');
    return dot ? dot + 1 : "";
}

std::vector<_tvk_savetype> tvkAcceptedTypes(const _tvk_format& format)
{
    _tvk_savetype list[11];
    // Filled with end marks first, so that the list reads as empty if GetFormat is absent or sets
    // nothing.
    for (_tvk_savetype& entry : list)
        entry = {-1, 0, 0, nullptr};
    if (format.GetFormat)
        format.GetFormat(list);
    // Looks at ten entries and leaves the eleventh out, so at most ten types are returned even if
    // no end mark is found among them.
    const _tvk_savetype* const end =
        std::find_if(list, list + 10, [](const _tvk_savetype& e) { return e.Type == -1; });
    return std::vector<_tvk_savetype>(static_cast<const _tvk_savetype*>(list), end);
}

// The first entry that fits wins, so the order of the types matters. The result points into types
// and is valid only as long as that vector is unchanged.
const _tvk_savetype* tvkFindSaveType(const std::vector<_tvk_savetype>& types, const TVK_BITMAP& picture)
{
    for (const _tvk_savetype& entry : types) {
        // Zero colours, like a zero width or height, means no limit.
        const int mostColours = tvkMaxColoursOf(entry);
        if (tvkPixelTypesOf(entry) & picture.Type && (!mostColours || picture.ColorUsed <= mostColours) &&
            (!entry.Width || entry.Width == picture.Width) &&
            (!entry.Height || entry.Height == picture.Height))
            return &entry;
    }
    return nullptr;
}

int tvkFormatGetInfo(int index, TVK_FORMATINFO* info, int)
{
    const _tvk_format* const format = tvkFormatAt(index);
    if (!format)
        return -1;
    *info = {};
    tvkSetText(info->Name, format->Name);
    tvkSetText(info->Description, format->Description);
    info->Index = int16_t(index);
    info->Readable = bool(format->Load);
    info->Writable = format->Save;

    int count = 0;
    for (const char* entry = format->Extensions; *entry && count < tvkMaxExtensions;) {
        const size_t length = strcspn(entry, ",");
        // One byte less than the array holds is copied at most, and the record was cleared before,
        // so a shortened suffix still ends in a zero.
        memcpy(info->Extensions[count++], entry, std::min(length, sizeof *info->Extensions - 1));
        entry += length + (entry[length] == ',');
    }
    count = 0;
    for (const _tvk_savetype& type : tvkAcceptedTypes(*format))
        info->Types[count++] = tvkPixelTypesOf(type);
    // Marks the end of the types, since the record is given no count of them.
    info->Types[count] = -1;
    return 0;
}

const char* tvkFormatGetName(int index)
{
    const _tvk_format* const format = tvkFormatAt(index);
    return format ? format->Name : nullptr;
}

const char* tvkFormatGetDefaultSuffix(int index)
{
    // Each thread has its own buffer. The returned text lasts until the same thread asks again.
    static thread_local char suffix[10];
    TVK_FORMATINFO info;
    if (tvkFormatGetInfo(index, &info) || !*info.Extensions[0])
        return nullptr;
    return static_cast<const char*>(memcpy(suffix, info.Extensions[0], sizeof suffix));
}

bool tvkFormatIsReadable(int index)
{
    const _tvk_format* const format = tvkFormatAt(index);
    return format && format->Load;
}

bool tvkFormatIsWritable(int index)
{
    const _tvk_format* const format = tvkFormatAt(index);
    // A format without HasEncoder needs no further test; otherwise the encoder must also be
    // present at run time.
    return format && format->Save && (!format->HasEncoder || format->HasEncoder());
}

bool tvkFormatIsSupported(const char* shortName)
{
    return tvkFormatGetIndex(shortName) >= 0;
}

int tvkFormatSupportAlpha(int index)
{
    const _tvk_format* const format = tvkFormatAt(index);
    if (!format || !format->Save)
        return 0;
    for (const _tvk_savetype& entry : tvkAcceptedTypes(*format))
        if (entry.Type & tvkAlphaTypes)
            return 1;
    return 0;
}

int tvkSupportMultiPage(int index)
{
    const _tvk_format* const format = tvkFormatAt(index);
    // An unknown index gives 0.
    return format && format->Pages;
}
