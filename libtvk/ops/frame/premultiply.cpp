/*
 * Multiplies colours by their alpha and divides it out again, in place, on pixels loaded as 32-bit
 * words. The byte index of alpha becomes a shift, which expects little-endian order.
 */
#include "libtvk/ops/frame/premultiply.h"

#include <algorithm>
#include <cstring>

#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/mix.h"

TVK_FAST
void tvkPremultiply(uint8_t* pixels, int alpha, int count)
{
    const uint32_t alphaByte = 255u << 8 * alpha;
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        memcpy(&pixel, pixels + 4 * x, sizeof pixel);
        // Alpha is set to 255 first, so that multiplying gives alpha itself. A colour of 200 with
        // alpha 128 becomes 100.
        pixel = tvkMix(pixel | alphaByte, 0, pixel >> 8 * alpha & 255);
        memcpy(pixels + 4 * x, &pixel, sizeof pixel);
    }
}

namespace {

inline uint32_t divide(uint32_t pixel, int shift, float weight)
{
    // Premultiplying truncates, so 127 adds about half a step: 100 with alpha 128 gives 25627 /
    // 128, which is 200. A colour of 64 with alpha 64 reaches 256, hence the limit.
    const int colour = int(float(int(pixel >> shift & 255) * 255 + 127) / weight);
    return uint32_t(std::min(colour, 255)) << shift;
}

}  // namespace

TVK_FAST
void tvkUnpremultiply(uint8_t* pixels, int alpha, int count, const uint8_t hidden[4])
{
    const uint32_t alphaByte = 255u << 8 * alpha;
    uint32_t hiddenPixel;
    memcpy(&hiddenPixel, hidden, sizeof hiddenPixel);
    hiddenPixel &= ~alphaByte;
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        memcpy(&pixel, pixels + 4 * x, sizeof pixel);
        // Branch-free, so that the loop vectorises.
        const uint32_t weight = pixel >> 8 * alpha & 255, isSeen = (weight + 255) >> 8;
        // isSeen is 0 only for alpha 0, where the divisor becomes 1 instead of 0.
        const float divisor = float(int(weight + 1 - isSeen));
        const uint32_t colours = divide(pixel, 0, divisor) | divide(pixel, 8, divisor) |
                                 divide(pixel, 16, divisor) | divide(pixel, 24, divisor);
        const uint32_t seen = 0 - isSeen;
        pixel = (colours & ~alphaByte & seen) | (hiddenPixel & ~seen) | (pixel & alphaByte);
        memcpy(pixels + 4 * x, &pixel, sizeof pixel);
    }
}
