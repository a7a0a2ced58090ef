#include "convertlevels.h"

namespace {

// Steps from one level to the next. With more of them than the thresholds reach, pictures would become too
// bright, and the more so the fewer levels a channel has: greys would turn pink.
const int steps = 51;
// Those that a value must have passed.
const uint8_t thresholds[8][8] = {{0, 38, 9, 47, 2, 40, 11, 50},  {25, 12, 35, 22, 27, 15, 37, 24},
                                  {6, 44, 3, 41, 8, 47, 5, 43},   {31, 19, 28, 15, 34, 21, 31, 18},
                                  {1, 39, 11, 49, 0, 39, 10, 48}, {27, 14, 36, 23, 26, 13, 35, 23},
                                  {7, 46, 4, 43, 7, 45, 3, 42},   {33, 20, 30, 17, 32, 19, 29, 16}};

}  // namespace

DitheredLevels::DitheredLevels(int levels)
{
    for (int value = 0; value < 256; ++value) {
        const int passed = value * (levels - 1) * steps / 255;
        split[value] = uint16_t(passed / steps * 64 + passed % steps);
    }
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x)
            rounding[y][x] = uint8_t(63 - thresholds[y][x]);
}
