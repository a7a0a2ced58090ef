// LZW decoder. Every string in the table is a piece of the output so far, so the table stores only its
// position and length.
#include <algorithm>
#include <cstdint>
#include <cstring>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats/tiff/codecs.h"

namespace {

const int clearCode = 256, endCode = 257, firstFree = 258, tableSize = 4096;
const int leastWidth = 9, mostWidth = 12;

// Copies in steps of 16 bytes, since most strings are short. The excess is overwritten by the following
// strings.
inline void copyString(const unsigned char* from, unsigned char* to, size_t length, size_t left)
{
    const size_t step = 16;
    if (length + step > left) {
        memcpy(to, from, length);
        return;
    }
    for (size_t i = 0; i < length; i += step) {
        unsigned char piece[step];
        memcpy(piece, from + i, step);
        memcpy(to + i, piece, step);
    }
}

template <BitOrder order>
size_t decode(const TiffCoded& coded, const TiffRoom& room)
{
    struct String {
        const unsigned char* from;
        size_t length;
    } strings[tableSize];
    unsigned char bytes[256 + 16];
    for (int i = 0; i < 256; ++i) {
        bytes[i] = (unsigned char)i;
        strings[i] = {bytes + i, 1};
    }
    // The code width grows one code early, except in the old LSB-first variant.
    const int reserve = order == BitOrder::LsbFirst ? 0 : 1;
    BitReader<order> codes(coded.data, coded.size);
    int64_t bitsLeft = codes.left();  // counting them here is quicker than asking cut() for each code
    unsigned char* at = room.data;
    unsigned char* previous = at;  // start of the previous string; equals `at` when there is none
    unsigned char* const end = at + room.size;
    int width = leastWidth, next = firstFree, grows = (1 << width) - reserve;
    while (at < end) {
        const int code = int(codes.get(width));
        if (code == clearCode) {
            width = leastWidth;
            next = firstFree;
            grows = (1 << width) - reserve;
            previous = at;
            continue;
        }
        if (code == endCode || (bitsLeft -= width) < 0)
            break;
        // The new entry is the previous string plus the first byte of this one, which is about to follow it.
        const bool adds = previous < at && next < tableSize;
        if (adds)
            strings[next] = {previous, size_t(at - previous) + 1};
        previous = at;
        if (code > next || (code == next && !adds))
            break;
        const String string = strings[code];
        const size_t left = size_t(end - at), length = std::min(string.length, left);
        const bool endsHere = code == next && length == string.length;
        copyString(string.from, at, length - endsHere, left);
        if (endsHere)
            at[length - 1] = *at;
        at += length;
        if (adds && ++next >= grows && width < mostWidth) {
            ++width;
            grows = (1 << width) - reserve;
        }
    }
    return size_t(at - room.data);
}

}  // namespace

bool tvkIsTiffLzw(const TiffCoded& coded)
{
    return coded.size >= 2 && coded.data[0] == 0x80 && coded.data[1] < 0x80;
}

bool tvkIsOldTiffLzw(const TiffCoded& coded)
{
    return coded.size >= 2 && coded.data[0] == 0 && coded.data[1] & 1;
}

size_t LzwDecode(const TiffCoded& coded, const TiffRoom& room)
{
    return decode<BitOrder::MsbFirst>(coded, room);
}

size_t LzwDecodeCompat(const TiffCoded& coded, const TiffRoom& room)
{
    return decode<BitOrder::LsbFirst>(coded, room);
}
