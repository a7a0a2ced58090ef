// Conversion to 4 to 256 grey levels.
#include <algorithm>
#include <cstring>

#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/pixeltype/convert.h"
#include "libtvk/ops/pixeltype/convertlevels.h"

namespace {

void ditherGreys(const TVK_BITMAP& from, int levels, TVK_BITMAP& result)
{
    const DitheredLevels dithered(levels);
    GreyRows greys(from);
    for (int y = 0; y < from.Height; ++y) {
        const uint8_t* const grey = greys.row(y);
        uint8_t* const level = tvkRow(&result, y);
        for (int x = 0; x < from.Width; ++x)
            level[x] = uint8_t(dithered.at(x, y, grey[x]));
    }
}

void reduceGreys(const TVK_BITMAP& from, int levels, TVK_BITMAP& result)
{
    // Grey levels are mapped directly: going through 256 levels would round twice.
    const bool isGrey = from.Type == tvkTypeGrey;
    // ColorUsed is the number of levels, so the brightest is one less. The clamp keeps the divisor
    // below at 1 or more and the levels within a byte.
    const int brightest = isGrey ? std::clamp<int>(from.ColorUsed, 2, 256) - 1 : 255;
    uint8_t reduced[256];
    // Rounds down, so that nothing darker than the brightest value reaches the top level. From 16
    // levels to 4, 15 gives 15 * 3 / 15 = 3, while 14 gives 42 / 15 = 2.
    for (int i = 0; i < 256; ++i)
        reduced[i] = uint8_t(std::min(i, brightest) * (levels - 1) / brightest);
    const bool same = levels - 1 == brightest;
    GreyRows greys(from);
    for (int y = 0; y < from.Height; ++y) {
        // Rows of a grey picture are read raw, as levels, because the table is built on their own
        // scale.
        const uint8_t* const grey = isGrey ? tvkRow(&from, y) : greys.row(y);
        uint8_t* const level = tvkRow(&result, y);
        if (same)
            memcpy(level, grey, size_t(from.Width));
        else
            for (int x = 0; x < from.Width; ++x)
                level[x] = reduced[grey[x]];
    }
}

}  // namespace

short tvkConvertToGrey(TVK_BITMAP* from, TVK_BITMAP* to, int levels, short dither)
{
    if (from->Type == tvkTypeGrey && levels < 256 && dither == tvkDitherDiffusion)
        return tvkToColorsAdaptive(from, to, short(levels), 1);
    if (from->Type == tvkTypeGrey && levels == from->ColorUsed)
        return tvkCopy(from, to, nullptr);
    // Dithering has nothing to spread in a one-bit picture, whose two values land on the end
    // levels, or when all 256 levels remain.
    const bool dithered = from->Type != tvkTypeBit && levels < 256 && dither == tvkDitherOrdered;
    return tvkBuild(from, to, tvkTypeGrey, from->Width, from->Height, [&](TVK_BITMAP& result) {
        result.ColorUsed = int16_t(levels);
        dithered ? ditherGreys(*from, levels, result) : reduceGreys(*from, levels, result);
    });
}
