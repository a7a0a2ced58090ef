// Conversion to the six true-colour layouts.
#include <cstring>

#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/pixeltype/convert.h"

namespace {

void moveChannels(const TVK_BITMAP& from, TVK_BITMAP& result)
{
    const PixelMover mover(from.Type, result.Type);
    for (int y = 0; y < from.Height; ++y)
        mover.move(tvkRow(&from, y), tvkRow(&result, y), from.Width);
}

// Each byte stands for a whole pixel.
void lookUpColours(const TVK_BITMAP& from, TVK_BITMAP& result)
{
    Colour colours[256];
    tvkGetColours(from, colours);
    const int size = result.BytePerPixel;
    uint8_t pixels[256 * 4 + 4];
    // Converts the 256 colours as if they were one row of RGBA pixels, which needs Colour to hold
    // red, green, blue and alpha in that order.
    PixelMover(tvkTypeRgba, result.Type).move(&colours[0].red, pixels, 256);

    ByteRows bytes(from);
    for (int y = 0; y < from.Height; ++y) {
        const uint8_t* const row = bytes.row(y);
        uint8_t* pixel = tvkRow(&result, y);
        // Copying four bytes is faster than three; the next pixel overwrites the extra one.
        for (int x = 0; x < from.Width - 1; ++x, pixel += size)
            memcpy(pixel, pixels + row[x] * size, 4);
        // The last pixel has no next one to cover an extra byte, so exactly its own size is
        // copied.
        memcpy(pixel, pixels + row[from.Width - 1] * size, size_t(size));
    }
}

}  // namespace

short tvkConvertToTrueColour(TVK_BITMAP* from, TVK_BITMAP* to, int type)
{
    // An indexed picture with a transparent index becomes RGBA whatever layout was asked for,
    // because three bytes could not hold the transparency.
    if (!(from->Type & tvkRgbTypes) && from->TransparentIndex >= 0)
        type = tvkTypeRgba;
    if (from->Type == type)
        return tvkCopy(from, to, nullptr);
    // Plain grey needs no colour table, so it takes the direct way together with the RGB layouts.
    const bool moves = from->Type & tvkRgbTypes || tvkIsPlainGrey(*from);
    return tvkBuild(from, to, type, from->Width, from->Height, [&](TVK_BITMAP& result) {
        moves ? moveChannels(*from, result) : lookUpColours(*from, result);
    });
}
