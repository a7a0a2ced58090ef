#include <algorithm>
#include <cmath>
#include <cstring>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

// Adds a part of the difference to the blurred picture, where that is large enough. Without conditions, so
// that the compiler does several bytes at once.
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

// Of the rectangle, which takes in nothing from around it.
short blur(TVK_BITMAP* from, const int rect[4], int radius, TVK_BITMAP* blurred)
{
    if (!rect)
        return tvkStackBlur(from, blurred, radius);
    if (const short stop = tvkCopy(from, blurred, rect))
        return stop;
    const short result = tvkStackBlur(blurred, nullptr, radius);
    if (result != tvkOk)
        tvkFree(blurred);
    return result;
}

}  // namespace

short tvkUnsharpMask(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius, double amount,
                     double threshold)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    if (!std::isfinite(amount) || !std::isfinite(threshold))
        return tvkUnsuitable;
    const double part = std::clamp(amount, -255.0, 255.0);  // more changes nothing
    const int enough = int(std::ceil(std::clamp(threshold, 0.0, 2 * 255 + 1.0)));
    return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        Area inside;
        if (const short stop = tvkClip(source, rect, &inside))
            return stop;
        TVK_BITMAP blurred;
        if (const short stop = blur(source, rect, radius, &blurred))
            return stop;
        const short result = tvkRedraw(source, target, rect, [&](TVK_BITMAP& picture, const Area& area) {
            const ptrdiff_t start = ptrdiff_t(area.x) * picture.BytePerPixel;
            const int bytes = area.width * picture.BytePerPixel;
            for (int y = area.y; y < area.y + area.height; ++y) {
                uint8_t* const out = tvkRow(&picture, y) + start;
                memcpy(out, tvkRow(source, y) + start, size_t(bytes));
                enhance(tvkRow(&blurred, y - area.y), part, enough, out, bytes);
            }
        });
        tvkFree(&blurred);
        return result;
    });
}
