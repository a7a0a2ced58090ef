#include "app/convert/actions/image/cornercolour.h"

typedef std::array<uint8_t, 4> Colour;

namespace {

Colour paletteColour(const unsigned char* colorMap, int index)
{
    return {colorMap[index], colorMap[256 + index], colorMap[512 + index], 0};
}

}  // namespace

Colour cornerColour(const TVK_BITMAP& bitmap, int corner)
{
    if (bitmap.Width < 1 || bitmap.Height < 1)
        return {};
    const bool isRight = corner == cornerTopRight || corner == cornerBottomRight;
    const bool isBottom = corner == cornerBottomLeft || corner == cornerBottomRight;
    const bool isRightToLeft = bitmap.Origin & OriginRight, isBottomUp = bitmap.Origin & OriginBottom;
    const int x = isRight != isRightToLeft ? bitmap.Width - 1 : 0;
    const unsigned char* const row = tvkRow(&bitmap, isBottom != isBottomUp ? bitmap.Height - 1 : 0);

    if (bitmap.Type == tvkTypeBit) {
        const uint8_t value = tvkGetBitAtBuffer(row, x) ? 255 : 0;
        return {value, value, value, 0};
    }
    const unsigned char* const pixel = row + x * bitmap.BytePerPixel;
    if (bitmap.Type == tvkTypePalette)
        return paletteColour(bitmap.ColorMap, *pixel);
    int red, green, blue, alpha;
    GetComponentIndex(&bitmap, &red, &green, &blue, &alpha);
    const int bytes = bitmap.BitsPerComponent > 8 ? 2 : 1;
    return {pixel[red * bytes], pixel[green * bytes], pixel[blue * bytes],
            alpha < 0 ? uint8_t(0) : pixel[alpha * bytes]};
}
