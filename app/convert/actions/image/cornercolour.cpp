/*
 * Finds the stored pixel that is shown in a given corner and returns its colour; an empty picture
 * gives four zeros.
 */
#include "app/convert/actions/image/cornercolour.h"

#include "libtvk/ops/frame/rows.h"

std::array<uint8_t, 4> cornerColour(const TVK_BITMAP& bitmap, int corner)
{
    if (bitmap.Width < 1 || bitmap.Height < 1)
        return {};
    const bool isRight = corner == cornerTopRight || corner == cornerBottomRight;
    const bool isBottom = corner == cornerBottomLeft || corner == cornerBottomRight;
    const bool isRightToLeft = bitmap.Origin & OriginRight, isBottomUp = bitmap.Origin & OriginBottom;
    // Storage may run from the right or the bottom, so a side is at the far end only if it differs
    // from the origin: the bottom row of a bottom-up picture is row 0.
    const int x = isRight != isRightToLeft ? bitmap.Width - 1 : 0;
    const int y = isBottom != isBottomUp ? bitmap.Height - 1 : 0;
    const Colour colour = ColourRows(bitmap).row(y)[x];
    return {colour.red, colour.green, colour.blue, colour.alpha};
}
