// Helpers for distortions that fetch each pixel from another position.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>

#include "libtvk/api/compose.h"
#include "libtvk/ops/frame/pixels.h"

// Columns and rows count from the corner of an area.
struct Place {
    int x, y;
};

inline unsigned char* tvkPixelAt(const TVK_BITMAP& picture, const Area& area, const Place& place)
{
    return tvkRow(&picture, area.y + place.y) + ptrdiff_t(area.x + place.x) * picture.BytePerPixel;
}

// Clamps a position to the area and truncates it to whole pixels.
inline Place tvkNearestPlace(const Area& area, double x, double y)
{
    const auto limited = [](double position, int size) {
        return position > 0 ? int(std::min(position, size - 1.0)) : 0;
    };
    return {limited(x, area.width), limited(y, area.height)};
}

// The background for uncovered pixels: the given grey, transparent if the picture supports that.
inline std::array<unsigned char, 4> tvkGroundPixel(const TVK_BITMAP& picture, unsigned char grey)
{
    const unsigned char colour[4] = {grey, grey, grey, 0};
    std::array<unsigned char, 4> pixel;
    tvkColorToPixel(&picture, colour, pixel.data());
    if (picture.BytePerPixel == 1 && picture.TransparentIndex >= 0)
        pixel[0] = (unsigned char)picture.TransparentIndex;
    return pixel;
}

// Row by row, each pixel of the area becomes the one that pixelFor(x, y) points to.
template <class PixelFor>
void tvkGather(TVK_BITMAP& result, const Area& area, const PixelFor& pixelFor)
{
    const int size = result.BytePerPixel, width = area.width;
    for (int y = 0; y < area.height; ++y) {
        unsigned char* out = tvkPixelAt(result, area, {0, y});
        for (int x = 0; x < width; ++x, out += size)
            tvkCopyPixel(pixelFor(x, y), out, size);
    }
}
