/*
 * Rotates with smooth edges by splitting the angle into quarter turns, which tvkRotate does
 * without loss, and a rest of at most 45 degrees, which tvkRotateByShears handles. Pictures whose
 * format cannot hold mixed colours are converted in between. The steps after the first work in
 * place on one bitmap, which is handed over at the end.
 */
#include <cmath>

#include "libtvk/api/compose.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/geometry/rotatebyshears.h"

namespace {

// Anti-aliasing needs intermediate colours. Returns the tvkConvert code that provides them, or 0 if none is
// needed.
short neededConversion(const TVK_BITMAP& picture)
{
    if (picture.Type & tvkTrueColourTypes)
        return 0;
    // Tested before the other types, because transparency needs an alpha component whatever the
    // colours are.
    if (tvkIsTransparent(picture))
        return tvkToRgba;
    return picture.Type == tvkTypePalette ? tvkToRgb : picture.Type == tvkTypeBit ? tvkToGrey : 0;
}

// By at most 45 degrees.
short turnSlightly(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle)
{
    const unsigned char nothing[4] = {};
    unsigned char pixel[4];
    tvkColorToPixel(from, background ? background : nothing, pixel);
    const bool bottomUp = from->Height > 1 && tvkSeenRow(*from, 0) != 0;
    // The shears turn anticlockwise in stored row order, so the sign changes unless the rows are
    // stored bottom-up.
    return tvkRotateByShears(from, to, pixel, bottomUp ? angle : -angle);
}

}  // namespace

short tvkRotate2(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle)
{
    if (!std::isfinite(angle))
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        angle = std::remainder(angle, 360);
        // For 300 degrees, remainder gives -60, which rounds to -90 and leaves a rest of 30.
        const int quarters = int(std::round(angle / 90)) * 90;
        const double rest = angle - quarters;
        if (std::abs(rest) < 0.0001)
            return tvkRotate(source, target, quarters, nullptr, nullptr, nullptr);
        const short code = neededConversion(*source);
        if (quarters == 0 && code == 0)
            return turnSlightly(source, target, background, rest);

        OwnedBitmap work;
        // Without quarter turns a conversion is certain to be needed here, as the other case has
        // already returned.
        short result = quarters ? tvkRotate(source, &work, quarters, nullptr, nullptr, nullptr)
                                : tvkConvert(source, &work, code, tvkDitherNone);
        if (result == tvkOk && quarters && code)
            result = tvkConvert(&work, nullptr, code, tvkDitherNone);
        if (result == tvkOk)
            result = turnSlightly(&work, nullptr, background, rest);
        return result ? result : work.handOver(source, target);
    });
}
