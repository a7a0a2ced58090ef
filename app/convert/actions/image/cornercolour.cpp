#include "app/convert/actions/image/cornercolour.h"

#include "libtvk/ops/frame/rows.h"

namespace {

std::array<uint8_t, 4> readPixelRGBA(const TVK_BITMAP& bitmap, const unsigned char* pixel)
{
    if (!(bitmap.Type & tvkTrueColourTypes)) {
        Colour colours[256];
        tvkGetColours(bitmap, colours);
        const Colour& colour = colours[*pixel];
        return {colour.red, colour.green, colour.blue, tvkIsTransparent(bitmap) ? colour.alpha : uint8_t(0)};
    }
    int red, green, blue, alpha;
    GetComponentIndex(&bitmap, &red, &green, &blue, &alpha);
    const int bytes = bitmap.BitsPerComponent > 8 ? 2 : 1;
    return {pixel[red * bytes], pixel[green * bytes], pixel[blue * bytes],
            alpha < 0 ? uint8_t(0) : pixel[alpha * bytes]};
}

}  // namespace

std::array<uint8_t, 4> cornerColour(const TVK_BITMAP& bitmap, int corner)
{
    if (bitmap.Width < 1 || bitmap.Height < 1)
        return {};
    const bool isRight = corner == cornerTopRight || corner == cornerBottomRight;
    const bool isBottom = corner == cornerBottomLeft || corner == cornerBottomRight;
    const bool isRightToLeft = bitmap.Origin & OriginRight, isBottomUp = bitmap.Origin & OriginBottom;
    const int x = isRight != isRightToLeft ? bitmap.Width - 1 : 0;
    const unsigned char* const row = tvkRow(&bitmap, isBottom != isBottomUp ? bitmap.Height - 1 : 0);

    if (bitmap.Type != tvkTypeBit)
        return readPixelRGBA(bitmap, row + ptrdiff_t(x) * bitmap.BytePerPixel);
    const unsigned char index = tvkGetBitAtBuffer(row, x);
    return readPixelRGBA(bitmap, &index);
}
