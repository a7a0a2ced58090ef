/*
 * Walks through the boxes of a file and gathers flags for what it holds beside the picture.
 * tvkBesideInBoxes() goes through the top level with tvkEachBox(), hands the boxes that are not
 * harmless to the caller's judge, and uses the offset where the walk ended to look at what
 * follows.
 */
#include "libtvk/formats-outside/shared/boxes.h"

#include <algorithm>

namespace {

bool isName(uint32_t type)
{
    // The loop ends when only zero bits are left, so a type of 0 passes; tvkEachBox() refuses that
    // one itself.
    for (; type; type >>= 8)
        if ((type & 0xFF) < ' ' || (type & 0xFF) > '~')
            return false;
    return true;
}

}  // namespace

int64_t tvkEachBox(FileBytes& file, int64_t from, int64_t end, const std::function<void(const Box&)>& visit)
{
    const uint32_t toTheEnd = 0, isLong = 1;
    int64_t at = from;
    while (at + 8 <= end) {
        const uint32_t shortSize = file.u32(at), type = file.u32(at + 4);
        const int64_t head = shortSize == isLong ? 16 : 8;
        const uint64_t size = shortSize == isLong     ? file.u64(at + 8)
                              : shortSize == toTheEnd ? uint64_t(end - at)
                                                      : shortSize;
        // A size smaller than the head would put the end of the content before its start, and a
        // size of 0 would keep the walk in place for ever.
        if (type == 0 || !isName(type) || size < uint64_t(head))
            break;
        // Compared as unsigned numbers, so that a huge 64-bit size is cut to the end and does not
        // turn negative.
        const int64_t next = at + int64_t(std::min(size, uint64_t(end - at)));
        visit({type, at + head, next});
        at = next;
    }
    return at;
}

uint32_t tvkBesideInBoxes(FileBytes& file, std::string_view harmless,
                          const std::function<uint32_t(const Box&)>& judge)
{
    uint32_t found = 0;
    int files = 0;
    const int64_t end = tvkEachBox(file, 0, file.size(), [&](const Box& box) {
        if (box.type == be32Of("ftyp") && ++files > 1)  // such as a film
            found |= besideMore;
        if (!tvkIsListed(box.type, harmless))
            found |= judge(box);
    });
    // The last box may go on to the end of the file, whatever stands there.
    return found | (tvkEndsWithArchive(file) ? besideMore : 0) | tvkBehindPicture(file, end);
}

uint32_t tvkUnknownBox(const Box& box)
{
    const int64_t longestNote = 256;
    return box.end - box.start > longestNote ? besideMore : 0;
}
