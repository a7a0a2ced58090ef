/*
 * Mirrors a rectangle of a picture left to right or top to bottom. Most flips exchange pixels in
 * place, in the picture that tvkChange passes on. Only the left-to-right flip of 1-bit pictures
 * writes to a separate copy, because reverseBits must read old bits that it would otherwise have
 * overwritten.
 */
#include <algorithm>

#include "libtvk/api/geometry.h"
#include "libtvk/core/module.h"
#include "libtvk/ops/frame/frame.h"
#include "libtvk/ops/geometry/reverse.h"

namespace {

// Writes bits first to first + count - 1 of a row, reversed, to the same range of another row.
void reverseBits(const uint8_t* from, uint8_t* to, int first, int count)
{
    // With first 3 and count 20, sum is 25, so bit 3 comes from bit 22 and bit 22 from bit 3.
    const int end = first + count, sum = first + end - 1;  // of a bit's old and new place
    for (int x = first; x < end;) {
        // Single bits at both ends keep the neighbours outside the range intact where they share a
        // byte with it.
        if (x % 8 || end - x < 8) {
            tvkCleanAndSetBitAtBuffer(to, x, tvkGetBitAtBuffer(from, sum - x));
            ++x;
            continue;
        }
        // Eight bits that lie in one byte or two.
        const int last = sum - x, start = last - 7;
        // In the example above, x = 8 needs bits 10 to 17: bytes 1 and 2 are joined and shifted by
        // 6. If start is a multiple of 8, both halves are the same byte and the shift by 8 still
        // fits.
        const int both = from[start / 8] << 8 | from[last / 8];
        to[x / 8] = BitRevTable[both >> (8 - start % 8) & 0xFF];
        x += 8;
    }
}

short flipBits(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    Area area;
    if (const short stop = tvkClip(from, rect, &area))
        return stop;
    TVK_BITMAP result;
    // The full copy supplies the pixels outside the area.
    if (const short stop = tvkCopy(from, &result, nullptr))
        return stop;
    for (int y = area.y; y < area.y + area.height; ++y)
        reverseBits(tvkRow(from, y), tvkRow(&result, y), area.x, area.width);
    tvkHandOver(from, to, result);
    return tvkOk;
}

// Swaps bits `first` to `last`, inclusive, between two rows.
void swapBits(uint8_t* one, uint8_t* other, int first, int last)
{
    for (int i = first / 8; i <= last / 8; ++i) {
        // Bits 3 to 12 give the masks 0x1F and 0xF8; a range inside one byte gets both limits.
        int mask = 0xFF;
        if (i == first / 8)
            mask &= 0xFF >> first % 8;
        if (i == last / 8)
            mask &= 0xFF << (7 - last % 8);
        // Toggling the differing bits in both bytes swaps them.
        const int different = (one[i] ^ other[i]) & mask;
        one[i] = uint8_t(one[i] ^ different);
        other[i] = uint8_t(other[i] ^ different);
    }
}

}  // namespace

short tvkFlipHorizontal(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    if (from->Type == tvkTypeBit)
        return flipBits(from, to, rect);
    return tvkChange(from, to, rect, Pixels::AsStored, [](TVK_BITMAP& picture, const Area& area) {
        const int size = picture.BytePerPixel;
        for (int y = area.y; y < area.y + area.height; ++y) {
            uint8_t* const row = tvkRow(&picture, y) + ptrdiff_t(area.x) * size;
            // Each step moves two pixels, so going on past half the width would swap them back.
            swapReversed(row, row, size, area.width, area.width / 2);
        }
    });
}

short tvkFlipVertical(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkChange(from, to, rect, Pixels::AsStored, [](TVK_BITMAP& picture, const Area& area) {
        const ptrdiff_t start = ptrdiff_t(area.x) * picture.BytePerPixel;
        const ptrdiff_t length = ptrdiff_t(area.width) * picture.BytePerPixel;
        for (int y = area.y, opposite = y + area.height - 1; y < opposite; ++y, --opposite) {
            uint8_t *const one = tvkRow(&picture, y), *const other = tvkRow(&picture, opposite);
            if (picture.Type == tvkTypeBit)
                swapBits(one, other, area.x, area.x + area.width - 1);
            else
                std::swap_ranges(one + start, one + start + length, other + start);
        }
    });
}
