/*
 * Embosses a picture by turning the difference between a lower and an upper pixel into a shade
 * around the middle grey 128. For each row of the area, tvkEmbossEx picks the two source rows,
 * clamped to the picture, and calls subtract for the strip that repeats the first column and then
 * for the remaining pixels. Alpha is finished after both parts are written.
 */
#include <algorithm>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

TVK_FAST
void subtract(const uint8_t* above, const uint8_t* below, uint8_t* out, int count)
{
    // Equal bytes give 128; 100 below and 130 above give 98.
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(std::clamp(below[i] - above[i], -128, 127) + 128);
}

}  // namespace

// Subtracts the pixel `distance` up and left from the pixel `distance` down and left.
short tvkEmbossEx(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int distance)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    if (distance < 0)
        return tvkUnsuitable;
    const auto redraw = [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
        const int step = source.BytePerPixel;
        const int64_t bottom = source.Height - 1;
        // Left of the picture, the first column is repeated.
        const int beside = int(std::clamp<int64_t>(int64_t(distance) - area.x, 0, area.width));
        for (int y = area.y; y < area.y + area.height; ++y) {
            // Up and down are meant as seen, so rowAt clamps the seen row before mapping it back
            // to a stored one. The 64-bit sums cannot overflow for large distances.
            const int64_t seen = tvkSeenRow(source, y);
            const auto rowAt = [&](int64_t row) {
                return tvkRow(&source, tvkSeenRow(source, int(std::clamp<int64_t>(row, 0, bottom))));
            };
            const uint8_t *const above = rowAt(seen - distance), *const below = rowAt(seen + distance);
            uint8_t* const out = tvkRow(&result, y) + ptrdiff_t(area.x) * step;
            for (int x = 0; x < beside; ++x)
                subtract(above, below, out + ptrdiff_t(x) * step, step);
            // With distance 5 and area.x 2, beside is 3 and reading starts at column 2 + 3 - 5 =
            // 0. If the strip fills the whole area, this may be negative and is not used.
            const ptrdiff_t start = ptrdiff_t(area.x + beside - distance) * step;
            if (beside < area.width)
                subtract(above + start, below + start, out + ptrdiff_t(beside) * step,
                         (area.width - beside) * step);
            tvkFinishAlpha(source, y, area, {1, FilterWindow::Stays}, out);
        }
    };
    return tvkRedraw(from, to, rect, Pixels::Colours, redraw);
}
