/*
 * Prepares two tables for ordered dithering, so that at() needs just an addition and a shift.
 */
#include "libtvk/ops/pixeltype/convertlevels.h"

#include <algorithm>

namespace {

// The dither matrix: thresholds on a scale of 63 steps from one level to the next.
const uint8_t thresholds[8][8] = {{0, 38, 9, 47, 2, 40, 11, 50},  {25, 12, 35, 22, 27, 15, 37, 24},
                                  {6, 44, 3, 41, 8, 47, 5, 43},   {31, 19, 28, 15, 34, 21, 31, 18},
                                  {1, 39, 11, 49, 0, 39, 10, 48}, {27, 14, 36, 23, 26, 13, 35, 23},
                                  {7, 46, 4, 43, 7, 45, 3, 42},   {33, 20, 30, 17, 32, 19, 29, 16}};

}  // namespace

DitheredLevels::DitheredLevels(int levels)
{
    const double distance = 255.0 / (levels - 1);
    for (int value = 0; value < 256; ++value) {
        // Capped so that 255 still has a level above it: with 4 levels it counts from level 2, not
        // 3.
        const int below = std::min(int(value / distance), levels - 2);
        const int steps = std::min(int((value - below * distance) / (distance / 63)), 63);
        m_split[value] = uint16_t(below * 64 + steps);
    }
    // The sum carries into the next level just when the steps exceed the threshold: 10 steps over
    // threshold 9 give 10 + 54 = 64.
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x)
            m_rounding[y][x] = uint8_t(63 - thresholds[y][x]);
}
