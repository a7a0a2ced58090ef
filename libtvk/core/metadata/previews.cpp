#include "libtvk/core/metadata/previews.h"

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "libtvk/core/exif/exif.h"
#include "libtvk/core/metadata/extendedxmp.h"

namespace {

// The end of a JPEG picture whose segments begin at `at`, or null when they are something else.
unsigned char* endOfJpeg(unsigned char* at, unsigned char* end)
{
    const unsigned char mark = 0xFF, baselineFrame = 0xC0, progressiveFrame = 0xC2, startOfScan = 0xDA;
    const unsigned char endOfImage[] = {mark, 0xD9};
    bool hasFrame = false;  // a row of small negative numbers can look like two markers
    while (end - at >= 4 && at[0] == mark && at[1] >= baselineFrame) {
        if (at[1] == startOfScan && hasFrame)  // the data may be cut off at the end of the block
            return std::search(at, end, std::begin(endOfImage), std::end(endOfImage));
        hasFrame |= at[1] <= progressiveFrame;
        at += std::min<std::ptrdiff_t>(2 + (at[2] << 8 | at[3]), end - at);
    }
    return nullptr;
}

// With their sizes.
void cutThumbnailLists(std::string* packet)
{
    const std::string_view name = ":Thumbnails>";
    for (size_t at = 0; (at = packet->find(name, at)) != packet->npos; ++at) {
        const size_t begin = packet->rfind('<', at);
        const std::string closing = "</" + packet->substr(begin + 1, at + name.size() - begin - 1);
        const size_t end = packet->find(closing, at);
        if (begin == packet->npos || end == packet->npos)
            continue;
        packet->erase(begin, end + closing.size() - begin);
        at = begin;
    }
}

// A picture in Base64 from `at` on, to the end of its XML value.
bool findBase64(std::string_view text, size_t at, size_t* begin, size_t* end)
{
    const std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    *begin = text.npos;
    for (const std::string_view start : {"/9j/", "iVBORw0KGgo"}) {  // JPEG, PNG
        size_t place = text.find(start, at);
        while (place != text.npos && place > 0 && letters.find(text[place - 1]) != letters.npos)
            place = text.find(start, place + 1);
        *begin = std::min(*begin, place);
    }
    *end = std::min(text.find_first_of("<\"'", *begin), text.size());
    return *begin != text.npos;
}

}  // namespace

// Many cameras keep a second, larger thumbnail in their maker note.
void tvkBlankPictures(unsigned char* data, size_t size)
{
    const unsigned char startOfImage = 0xD8;  // some cameras corrupt the byte before it on purpose
    unsigned char* const end = data + size;
    for (unsigned char* at = data; (at = std::find(at, end, startOfImage)) != end; ++at)
        if (unsigned char* const last = endOfJpeg(at + 1, end))
            std::fill(at, last, 0);
    const std::string_view text(reinterpret_cast<char*>(data), size);
    for (size_t from, to = 0; findBase64(text, to, &from, &to);)
        std::fill(data + from, data + to, ' ');
}

bool tvkCutPictures(std::string* packet)
{
    const size_t size = packet->size();
    cutThumbnailLists(packet);
    for (size_t from = 0, to; findBase64(*packet, from, &from, &to);)
        packet->erase(from, to - from);
    return packet->size() < size;
}

void tvkRemovePreviews(_tvk_metadatentry** list)
{
    EXIFRemove(*list, ExifPartThumbnail);
    tvkJoinExtendedXmp(list);
    bool hasMorePictures = false;  // in parts that do not fit together
    for (_tvk_metadatentry* entry = *list; entry; entry = entry->Next) {
        std::string packet(entry->Data, entry->Data + entry->Size);
        if (entry->Type == tvkMetaExtendedXmp)
            hasMorePictures |= tvkCutPictures(&packet);
        else if (entry->Type != tvkMetaXmp && entry->Type != tvkMetaIcc)
            tvkBlankPictures(entry->Data, size_t(entry->Size));
        else if (entry->Type == tvkMetaXmp && tvkCutPictures(&packet))
            tvkMetadataSet(entry, packet.data(), int(packet.size()));
    }
    if (hasMorePictures)
        tvkRemoveMetadata(list, tvkMetaExtendedXmp);
}
