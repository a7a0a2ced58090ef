/*
 * Mirrors rows of pixels by swapping and rows of bits by copying, eight bits at a time where a
 * whole target byte is due.
 */
#include "reverse.h"

#include <cstring>

#include "../core/module.h"
#include "../core/pixelsize.h"

void swapReversed(uint8_t* one, uint8_t* other, int pixelSize, int width, int count)
{
    tvkWithPixelSize(pixelSize, [&](auto size) {
        uint8_t* opposite = other + ptrdiff_t(width - 1) * size;
        for (int i = 0; i < count; ++i, one += size, opposite -= size) {
            // Both pixels are read before either is written.
            uint8_t a[size], b[size];
            memcpy(a, one, size);
            memcpy(b, opposite, size);
            memcpy(one, b, size);
            memcpy(opposite, a, size);
        }
    });
}

void reverseBits(const uint8_t* from, uint8_t* to, int first, int count)
{
    // With first 3 and count 10 the sum is 15, so bit 3 comes from bit 12.
    const int end = first + count, sum = first + end - 1;  // of a bit's old and new place
    for (int x = first; x < end;) {
        if (x % 8 || end - x < 8) {
            tvkCleanAndSetBitAtBuffer(to, x, tvkGetBitAtBuffer(from, sum - x));
            ++x;
            continue;
        }
        // Eight bits that lie in one byte or two.
        const int last = sum - x, start = last - 7;
        // Bits 5 to 12 straddle two bytes; a shift by 3 brings them together.
        const int both = from[start / 8] << 8 | from[last / 8];
        to[x / 8] = BitRevTable[both >> (8 - start % 8) & 0xFF];
        x += 8;
    }
}
