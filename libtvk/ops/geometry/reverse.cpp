/*
 * Swaps pixels through temporary copies while one pointer moves right and the other left. If both
 * arguments are the same row, a count above half the width undoes swaps already made.
 */
#include "libtvk/ops/geometry/reverse.h"

#include <cstddef>
#include <cstring>

#include "libtvk/core/bitmap/pixelsize.h"

void swapReversed(uint8_t* one, uint8_t* other, int pixelSize, int width, int count)
{
    tvkWithPixelSize(pixelSize, [&](auto size) {
        uint8_t* opposite = other + ptrdiff_t(width - 1) * size;
        for (int i = 0; i < count; ++i, one += size, opposite -= size) {
            uint8_t a[size], b[size];
            memcpy(a, one, size);
            memcpy(b, opposite, size);
            memcpy(one, b, size);
            memcpy(opposite, a, size);
        }
    });
}
