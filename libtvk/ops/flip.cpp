/*
 * Mirrors a rectangle left to right or top to bottom. Both functions clip first, so a bad
 * rectangle fails before anything is copied, and then work on a full copy, or on `from` itself
 * where there is no target. One-bit pictures need their own path, since a rectangle may begin or
 * end inside a byte.
 */
#include <algorithm>
#include <cstring>
#include <utility>

#include "../core/memory.h"
#include "../core/module.h"
#include "../core/pixelsize.h"
#include "reverse.h"

namespace {

// Bits from first to last of two rows.
void swapBits(unsigned char* one, unsigned char* other, int first, int last)
{
    // Bit 7 is the leftmost pixel. Bits 3 to 12 give mask 0x1F in byte 0 and 0xF8 in byte 1;
    // within one byte both masks apply, so bits 2 to 5 give 0x3C.
    for (int i = first / 8; i <= last / 8; ++i) {
        int mask = 0xFF;
        if (i == first / 8)
            mask &= 0xFF >> first % 8;
        if (i == last / 8)
            mask &= 0xFF << (7 - last % 8);
        const int different = (one[i] ^ other[i]) & mask;
        one[i] = (unsigned char)(one[i] ^ different);
        other[i] = (unsigned char)(other[i] ^ different);
    }
}

}  // namespace

short tvkFlipHorizontal(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    int area[4];
    if (const short stop = tvkGetClippingRect(from, rect, area))
        return stop;
    const int left = area[0], top = area[1], width = area[2], bottom = top + area[3];
    if (from->Type == tvkTypeBit) {
        TVK_BITMAP result;
        if (const short stop = tvkCopy(from, &result, nullptr))
            return stop;
        // The bits are read from the untouched source and written to the copy, which already holds
        // the pixels outside the rectangle.
        for (int y = top; y < bottom; ++y)
            reverseBits(tvkRow(from, y), tvkRow(&result, y), left, width);
        tvkHandOver(from, to, result);
        return tvkOk;
    }
    if (const short stop = tvkCopy(from, to, nullptr))
        return stop;
    TVK_BITMAP* const picture = to ? to : from;
    for (int y = top; y < bottom; ++y) {
        unsigned char* const row = tvkRow(picture, y) + ptrdiff_t(left) * picture->BytePerPixel;
        swapReversed(row, row, picture->BytePerPixel, width, width / 2);
    }
    return tvkOk;
}

short tvkFlipVertical(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    int area[4];
    if (const short stop = tvkGetClippingRect(from, rect, area))
        return stop;
    if (const short stop = tvkCopy(from, to, nullptr))
        return stop;
    TVK_BITMAP* const picture = to ? to : from;
    const ptrdiff_t start = ptrdiff_t(area[0]) * picture->BytePerPixel;
    const ptrdiff_t length = ptrdiff_t(area[2]) * picture->BytePerPixel;
    // Rows pair up from the outside in; with 5 rows the middle one stays.
    for (int y = area[1], opposite = y + area[3] - 1; y < opposite; ++y, --opposite) {
        unsigned char *const one = tvkRow(picture, y), *const other = tvkRow(picture, opposite);
        if (picture->Type == tvkTypeBit)
            swapBits(one, other, area[0], area[0] + area[2] - 1);
        else
            std::swap_ranges(one + start, one + start + length, other + start);
    }
    return tvkOk;
}
