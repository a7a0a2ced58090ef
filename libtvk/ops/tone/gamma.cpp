/*
 * Applies a gamma curve through a table; the added 0.5 makes truncation round to nearest.
 */
#include <cmath>

#include "libtvk/ops/frame/lut.h"

short tvkGamma(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double gamma)
{
    const Lut lut = tvkLutOf([&](int level) { return std::pow(level / 255.0, 1 / gamma) * 255 + 0.5; });
    return tvkApplyLut(from, to, rect, lut.data());
}
