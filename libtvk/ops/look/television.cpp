// What an old television does to a picture: scan lines and stronger colours.
#include <cmath>

#include "libtvk/api/look.h"
#include "libtvk/ops/frame/recolour.h"

short tvkTV(TVK_BITMAP* from, TVK_BITMAP* to, int lines, int percent)
{
    // Zero lines would divide by zero below, and a percent from 0 to 100 keeps the factor, and so
    // each darkened level, within a byte.
    if (lines < 1 || percent < 0 || percent > 100 || from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    const auto darkened = [factor = percent * 255 / 100](Rgb old) {
        return Rgb{factor * old.red / 255, factor * old.green / 255, factor * old.blue / 255};
    };
    return tvkChange(from, to, nullptr, Pixels::Colours, [&](TVK_BITMAP& picture, const Area& area) {
        tvkEachRow(picture, area, [&](uint32_t* row, int y) {
            // Bands are as high as lines says, and every third one is darkened: with lines at 2,
            // rows 0 and 1, then 6 and 7.
            if (y / lines % 3 == 0)
                tvkRecolourRow(row, area.width, darkened);
        });
    });
}

short tvkSaturate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double factor)
{
    if (!std::isfinite(factor))
        return tvkUnsuitable;
    return tvkRecolour(from, to, rect, Pixels::Colours, [=](Rgb old) {
        // Each level moves away from the mean by the factor: 200, 100, 60 has mean 120, and factor
        // 1.5 gives 240, 90, 30.
        const int mean = (old.red + old.green + old.blue) / 3;
        const auto spread = [&](int level) {
            return int(std::clamp((level - mean) * factor + mean, 0.0, 255.0));
        };
        return Rgb{spread(old.red), spread(old.green), spread(old.blue)};
    });
}
