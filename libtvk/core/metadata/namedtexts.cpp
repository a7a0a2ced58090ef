/*
 * Converts between a list of key and text pairs and the single block that holds them: a 32-bit
 * count in the machine's byte order, then keys and texts in turn, each closed by a zero byte.
 * tvkToUtf8 separately turns text that is not valid UTF-8 into it, taking the bytes as Latin-1.
 */
#include "libtvk/core/metadata/namedtexts.h"

#include <cstring>

#include "libtvk/core/module.h"

namespace {

bool isUtf8(const std::string& text)
{
    int following = 0;
    for (const unsigned char c : text) {
        if (following ? c >> 6 != 2 : c >= 0x80 && (c < 0xC2 || c > 0xF4))
            return false;
        // A lead byte tells how many bytes follow: 0xE2 passes two of the comparisons, so two.
        following = following ? following - 1 : (c >= 0xC2) + (c >= 0xE0) + (c >= 0xF0);
    }
    // A sequence cut off at the end is not UTF-8.
    return !following;
}

}  // namespace

std::vector<tvkNamedText> tvkNamedTexts(const _tvk_metadatentry* list)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(list, tvkMetaPngTexts);
    std::vector<tvkNamedText> texts;
    uint32_t count = 0;
    if (!entry || size_t(entry->Size) < sizeof count)
        return texts;
    memcpy(&count, entry->Data, sizeof count);
    const char *at = reinterpret_cast<const char*>(entry->Data) + sizeof count,
               *const end = reinterpret_cast<const char*>(entry->Data) + entry->Size;
    const auto next = [&] {
        const std::string text(at, strnlen(at, size_t(end - at)));
        // Steps over the closing zero but stops at end if the last text has none.
        at += std::min<ptrdiff_t>(ptrdiff_t(text.size()) + 1, end - at);
        return text;
    };
    // The count may promise more pairs than the data holds, so the end of the data stops the loop
    // too.
    while (count-- > 0 && at < end) {
        const std::string key = next();
        texts.push_back({key, next()});
    }
    return texts;
}

bool tvkSetNamedTexts(_tvk_metadatentry** list, const std::vector<tvkNamedText>& texts)
{
    if (texts.empty()) {
        tvkRemoveMetadata(list, tvkMetaPngTexts);
        return true;
    }
    const uint32_t count = uint32_t(texts.size());
    std::string pairs(reinterpret_cast<const char*>(&count), sizeof count);
    for (const tvkNamedText& text : texts)
        pairs.append(text.key).append(1, '\0').append(text.text).append(1, '\0');
    _tvk_metadatentry* const entry = tvkMetadataGet(list, tvkMetaPngTexts, true);
    return entry && tvkMetadataSet(entry, pairs.data(), int(pairs.size()));
}

std::string tvkToUtf8(const std::string& text)
{
    if (isUtf8(text))
        return text;
    std::string converted;
    for (const unsigned char c : text) {
        // 0xE9 becomes 0xC3 0xA9: its upper two bits go here, the lower six into the next byte.
        if (c >= 0x80)
            converted += char(0xC0 | c >> 6);
        converted += char(c >= 0x80 ? 0x80 | (c & 0x3F) : c);
    }
    return converted;
}
