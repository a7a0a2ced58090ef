/*
 * Sharpens by pushing each byte away from its blurred value. The picture is first converted to
 * colour bytes and blurred into a separate bitmap; then the area is changed in place or in a copy.
 * Converting before the blur matters: both bitmaps then have the same bytes per pixel and can be
 * walked in step.
 */
#include <algorithm>
#include <cmath>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

// Adds `amount` times the difference from the blurred picture, where twice that difference reaches the
// threshold. Branch-free, so that the loop vectorises.
TVK_FAST
void enhance(const uint8_t* blurred, double amount, int threshold, uint8_t* bytes, int count)
{
    for (int i = 0; i < count; ++i) {
        const int difference = bytes[i] - blurred[i];
        const int counts = 2 * std::abs(difference) >= threshold;
        const int value = int(bytes[i] + amount * (difference * counts));
        bytes[i] = uint8_t(std::clamp(value, 0, 255));
    }
}

// Blurs the rectangle alone; pixels outside it do not contribute.
short blur(TVK_BITMAP* from, const int rect[4], int radius, TVK_BITMAP* blurred)
{
    if (!rect)
        return tvkStackBlur(from, blurred, radius);
    if (const short stop = tvkCopy(from, blurred, rect))
        return stop;
    return tvkStackBlur(blurred, nullptr, radius);
}

}  // namespace

short tvkUnsharpMask(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius, double amount,
                     double threshold)
{
    if (!std::isfinite(amount) || !std::isfinite(threshold))
        return tvkUnsuitable;
    const double part = std::clamp(amount, -255.0, 255.0);  // more changes nothing
    // Twice a difference is a whole number up to 510, so rounding up keeps the comparison exact,
    // and 511 lets no byte change.
    const int enough = int(std::ceil(std::clamp(threshold, 0.0, 2 * 255 + 1.0)));
    return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        OwnedBitmap blurred;
        if (const short stop = blur(source, rect, radius, &blurred))
            return stop;
        return tvkChange(source, target, rect, Pixels::Colours, [&](TVK_BITMAP& picture, const Area& area) {
            const int step = picture.BytePerPixel;
            // With a rectangle the blurred bitmap holds that part alone, so its rows and bytes
            // count from 0, while the picture's start at the area.
            for (int y = 0; y < area.height; ++y)
                enhance(tvkRow(&blurred, y), part, enough,
                        tvkRow(&picture, area.y + y) + ptrdiff_t(area.x) * step, area.width * step);
        });
    });
}
