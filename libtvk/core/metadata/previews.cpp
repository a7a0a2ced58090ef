#include "libtvk/core/metadata/previews.h"

#include <algorithm>
#include <cstddef>
#include <string_view>
#include <vector>

#include "libtvk/core/exif/exif.h"
#include "libtvk/core/metadata/extendedxmp.h"

namespace {

// Finds JPEG pictures among other data. Any bytes may look like the start of one, so no place is looked at
// twice.
class JpegFinder {
public:
    JpegFinder(unsigned char* data, size_t size) : m_data(data), m_end(data + size) {}

    // The end of the picture whose segments begin at `at`, or null when they are something else.
    unsigned char* endOf(unsigned char* at)
    {
        const unsigned char mark = 0xFF, baselineFrame = 0xC0, progressiveFrame = 0xC2, startOfScan = 0xDA;
        const unsigned char endOfImage[] = {mark, 0xD9};
        bool hasFrame = false;  // a row of small negative numbers can look like two markers
        while (m_end - at >= 4 && at[0] == mark && at[1] >= baselineFrame) {
            if (at[1] == startOfScan && hasFrame)  // the data may be cut off at the end of the block
                return std::search(at, m_end, std::begin(endOfImage), std::end(endOfImage));
            hasFrame |= at[1] <= progressiveFrame;
            std::vector<bool>& seen = m_seen[hasFrame];
            seen.resize(size_t(m_end - m_data));
            if (seen[size_t(at - m_data)])
                return nullptr;
            seen[size_t(at - m_data)] = true;
            at += std::min<std::ptrdiff_t>(2 + (at[2] << 8 | at[3]), m_end - at);
        }
        return nullptr;
    }

private:
    unsigned char *const m_data, *const m_end;
    std::vector<bool> m_seen[2];  // the segments that led to no picture, without a frame before and with one
};

// Calls cut(begin, end) for each list of thumbnails, with their sizes.
template <class Cut>
void eachThumbnailList(std::string_view packet, Cut&& cut)
{
    const std::string_view name = ":Thumbnails>";
    const size_t longestPrefix = 100;
    std::string_view prefix;  // of the list that is open
    size_t begin = 0;
    for (size_t at = 0; (at = packet.find(name, at)) != packet.npos; at += name.size()) {
        const size_t searched = std::min(at, longestPrefix), from = at - searched;
        const size_t bracket = packet.substr(from, searched).rfind('<');
        if (bracket == packet.npos)
            continue;
        const std::string_view tag = packet.substr(from + bracket + 1, searched - bracket - 1);
        if (prefix.empty() && tag.substr(0, 1) != "/") {
            prefix = tag;
            begin = from + bracket;
        } else if (!prefix.empty() && tag.substr(0, 1) == "/" && tag.substr(1) == prefix) {
            cut(begin, at + name.size());
            prefix = {};
        }
    }
}

// Calls cut(begin, end) for each picture in Base64. It reaches to the end of its XML value.
template <class Cut>
void eachBase64(std::string_view text, Cut&& cut)
{
    const std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    const std::string_view starts[] = {"/9j/", "iVBORw0KGgo"};  // JPEG, PNG
    const auto next = [&](std::string_view start, size_t at) {
        size_t place = text.find(start, at);
        while (place != text.npos && place > 0 && letters.find(text[place - 1]) != letters.npos)
            place = text.find(start, place + 1);
        return place;
    };
    size_t places[] = {next(starts[0], 0), next(starts[1], 0)};
    for (size_t begin; (begin = std::min(places[0], places[1])) != text.npos;) {
        const size_t end = std::min(text.find_first_of("<\"'", begin), text.size());
        cut(begin, end);
        for (int i = 0; i < 2; ++i)
            if (places[i] < end)
                places[i] = next(starts[i], end);
    }
}

// Collects what is left of a text when pieces of it are cut out, from its start to its end.
class Remainder {
public:
    explicit Remainder(std::string* text) : m_text(text) {}
    ~Remainder()
    {
        if (m_end > 0)
            *m_text = m_kept.append(*m_text, m_end);
    }
    void operator()(size_t begin, size_t end)
    {
        m_kept.append(*m_text, m_end, begin - m_end);
        m_end = end;
    }

private:
    std::string* const m_text;
    std::string m_kept;
    size_t m_end = 0;  // of the last piece
};

}  // namespace

// Many cameras keep a second, larger thumbnail in their maker note.
void tvkBlankPictures(unsigned char* data, size_t size)
{
    const unsigned char startOfImage = 0xD8;  // some cameras corrupt the byte before it on purpose
    unsigned char* const end = data + size;
    JpegFinder finder(data, size);
    for (unsigned char* at = data; (at = std::find(at, end, startOfImage)) != end; ++at)
        if (unsigned char* const last = finder.endOf(at + 1))
            std::fill(at, last, 0);
    eachBase64({reinterpret_cast<char*>(data), size},
               [&](size_t from, size_t to) { std::fill(data + from, data + to, ' '); });
}

bool tvkCutPictures(std::string* packet)
{
    const size_t size = packet->size();
    eachThumbnailList(*packet, Remainder(packet));
    eachBase64(*packet, Remainder(packet));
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
