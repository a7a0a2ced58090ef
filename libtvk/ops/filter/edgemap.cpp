/*
 * Draws the edges of a picture, either in place of its bytes or as a darkening laid over them.
 * tvkSobel2 measures slopes on the colours themselves or on a grey copy, row by row: three
 * neighbouring rows go through steepness into a row buffer, and paint merges that buffer into a
 * fresh copy of the source row. Alpha is settled last, since paint runs over all bytes of a pixel.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "libtvk/api/filter.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

// Sobel gradient magnitude at each byte, from 0 to 255. The rows start one pixel left of the first output.
TVK_FAST
void steepness(const uint8_t* above, const uint8_t* same, const uint8_t* below, int step, int strength,
               uint8_t* out, int count)
{
    for (int i = 0; i < count; ++i) {
        const int left = above[i] + 2 * same[i] + below[i];
        const int right = above[i + 2 * step] + 2 * same[i + 2 * step] + below[i + 2 * step];
        const int top = above[i] + 2 * above[i + step] + above[i + 2 * step];
        const int bottom = below[i] + 2 * below[i + step] + below[i + 2 * step];
        const int slope = std::abs(right - left) + std::abs(bottom - top);
        // At strength 10 a slope of 50 gives 4 * 10 * 50 / 10 = 200. A slope is at most 2040, so
        // the product stays far below the limit of int.
        out[i] = uint8_t(std::min(4 * strength * slope / 10, 255));
    }
}

void paint(uint8_t& byte, uint8_t edge, bool overlay)
{
    // An overlay darkens in proportion to the edge: 200 under an edge of 51 becomes 200 * 204 /
    // 255 = 160, and under 255 it becomes 0.
    byte = overlay ? uint8_t(byte * (255 - edge) / 255) : edge;
}

}  // namespace

short tvkSobel2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength, int overlay, int luminance)
{
    const int enough = 255;  // to make every edge white
    const int inRange = std::clamp(strength, 0, enough);
    return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        OwnedBitmap grey;
        if (luminance)
            if (const short stop = tvkConvert(source, &grey, tvkToGrey, tvkDitherNone))
                return stop;
        const TVK_BITMAP& slopes = luminance ? static_cast<const TVK_BITMAP&>(grey) : *source;
        const auto redraw = [&](const TVK_BITMAP&, TVK_BITMAP& picture, const Area& area) {
            const FilterWindow window = {3, FilterWindow::Stays};
            WindowRows rows(slopes, window);
            const int step = picture.BytePerPixel, size = slopes.BytePerPixel;
            std::vector<uint8_t> edges(size_t(area.width) * size_t(size));
            for (int y = area.y; y < area.y + area.height; ++y) {
                const uint8_t* const* const around = rows.around(y, area.x);
                steepness(around[0], around[1], around[2], size, inRange, edges.data(), int(edges.size()));
                uint8_t* const out = tvkRow(&picture, y) + ptrdiff_t(area.x) * step;
                memcpy(out, tvkRow(source, y) + ptrdiff_t(area.x) * step, size_t(area.width) * size_t(step));
                // With luminance, the bytes of a pixel share one edge value: at 4 bytes a pixel,
                // bytes 4 to 7 all read edges[1].
                for (int i = 0; i < area.width * step; ++i)
                    paint(out[i], edges[size_t(luminance ? i / step : i)], overlay);
                tvkFinishAlpha(*source, y, area, window, out);
            }
        };
        return tvkRedraw(source, target, rect, Pixels::Colours, redraw);
    });
}
