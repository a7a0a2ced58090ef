// Adding, removing and flattening alpha channels.
#include <cstring>
#include <vector>

#include "libtvk/api/compose.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/mix.h"
#include "libtvk/ops/frame/rows.h"

namespace {

int typeWithoutAlpha(const TVK_BITMAP& picture)
{
    // Alpha types other than RGBA all become BGR, including those with alpha in the first byte, so
    // the caller's mover may have to reorder channels.
    return picture.Type == tvkTypeRgba ? tvkTypeRgb : tvkTypeBgr;
}

// The alpha argument is the index of the alpha byte, not a value; 3 means the top 8 bits of the
// pixel. The background must have the same channel order as the pixels, since whole pixels are
// mixed. Copying with memcpy avoids any need for alignment.
TVK_FAST
void layOver(const uint8_t* pixels, int alpha, uint32_t background, uint8_t* merged, int count)
{
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        memcpy(&pixel, pixels + 4 * x, sizeof pixel);
        pixel = tvkMix(pixel, background, pixel >> 8 * alpha & 255);
        memcpy(merged + 4 * x, &pixel, sizeof pixel);
    }
}

// Pixels with alpha in their last byte: this one colour becomes transparent, all others opaque.
TVK_FAST
void hideColour(uint32_t colour, uint8_t* pixels, int count)
{
    const uint32_t opaque = 0xff000000;
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        memcpy(&pixel, pixels + 4 * x, sizeof pixel);
        // Setting the alpha bits on both sides makes the comparison ignore alpha. The colour
        // itself must arrive with alpha 0, because it is stored as it is for the pixels that
        // match.
        pixel = (pixel | opaque) == (colour | opaque) ? colour : pixel | opaque;
        memcpy(pixels + 4 * x, &pixel, sizeof pixel);
    }
}

TVK_FAST
void clearTransparent(uint8_t* pixels, int alpha, int count)
{
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        memcpy(&pixel, pixels + 4 * x, sizeof pixel);
        // Zeroes the colour bytes too when alpha is 0; a pixel with even alpha 1 is kept
        // unchanged.
        pixel = pixel >> 8 * alpha & 255 ? pixel : 0;
        memcpy(pixels + 4 * x, &pixel, sizeof pixel);
    }
}

// Packs a colour in the channel order of the given picture, so the value fits pixels of that type
// alone.
uint32_t pixelOf(const TVK_BITMAP& picture, const unsigned char colour[3], int alpha)
{
    const unsigned char all[4] = {colour[0], colour[1], colour[2], (unsigned char)alpha};
    unsigned char bytes[4];
    tvkColorToPixel(&picture, all, bytes);
    uint32_t pixel;
    memcpy(&pixel, bytes, sizeof pixel);
    return pixel;
}

}  // namespace

short tvkMergeWithAlpha(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char background[3])
{
    if (!(from->Type & tvkAlphaTypes))
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        return tvkBuild(source, target, typeWithoutAlpha(*source), source->Width, source->Height,
                        [&](TVK_BITMAP& result) {
                            // Built for the source type, not the result, because the mixing
                            // happens before the mover changes the layout.
                            const uint32_t ground = pixelOf(*source, background, 255);
                            int red, green, blue, alpha;
                            GetComponentIndex(source, &red, &green, &blue, &alpha);
                            // Rows are merged in a buffer so that the source pixels stay
                            // untouched; the mover then drops the alpha byte.
                            std::vector<uint8_t> merged(size_t(source->Width) * 4);
                            const PixelMover mover(source->Type, result.Type);
                            for (int y = 0; y < source->Height; ++y) {
                                layOver(tvkRow(source, y), alpha, ground, merged.data(), source->Width);
                                mover.move(merged.data(), tvkRow(&result, y), source->Width);
                            }
                        });
    });
}

short tvkRemoveAlpha(TVK_BITMAP* from, TVK_BITMAP* to)
{
    if (!(from->Type & tvkAlphaTypes))
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        return tvkBuild(source, target, typeWithoutAlpha(*source), source->Width, source->Height,
                        [&](TVK_BITMAP& result) {
                            // Nothing is mixed here: the colours come out as stored, even those
                            // that were hidden under alpha 0.
                            const PixelMover mover(source->Type, result.Type);
                            for (int y = 0; y < source->Height; ++y)
                                mover.move(tvkRow(source, y), tvkRow(&result, y), source->Width);
                        });
    });
}

short tvkSetAlpha(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char transparent[3])
{
    if (!(from->Type & tvkRgbTypes))
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        // Keeps the channel order where it can. Both possible results have alpha in the last byte,
        // which hideColour relies on.
        const int type = source->Type & (tvkTypeBgr | tvkTypeBgra) ? tvkTypeBgra : tvkTypeRgba;
        return tvkBuild(source, target, type, source->Width, source->Height, [&](TVK_BITMAP& result) {
            const uint32_t hidden = pixelOf(result, transparent, 0);
            const PixelMover mover(source->Type, type);
            for (int y = 0; y < source->Height; ++y) {
                // The move must come first, since hideColour works on the pixels of the result and
                // sets their final alpha.
                mover.move(tvkRow(source, y), tvkRow(&result, y), source->Width);
                hideColour(hidden, tvkRow(&result, y), source->Width);
            }
        });
    });
}

short tvkAddAlpha(TVK_BITMAP* from, TVK_BITMAP* to, int alpha)
{
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    if (!(from->Type & tvkAlphaTypes)) {
        // A picture without alpha is converted first, and the second call then works in place on
        // the converted one. It ends there, as RGBA is an alpha type. A failed conversion is
        // passed on to the caller.
        if (const short stop = tvkConvert(from, to, tvkToRgba, tvkDitherNone))
            return stop;
        return tvkAddAlpha(to ? to : from, nullptr, alpha);
    }
    return tvkChange(from, to, nullptr, Pixels::Shallow, [&](TVK_BITMAP& picture, const Area& area) {
        // ABGR and ARGB keep alpha in the first byte, the other alpha types in the last.
        const int place = picture.Type & (tvkTypeAbgr | tvkTypeArgb) ? 0 : 3;
        for (int y = 0; y < area.height; ++y) {
            uint8_t* const alphas = tvkRow(&picture, y) + place;
            // Just the low 8 bits are stored, so 255 is opaque and 256 would wrap to 0.
            for (ptrdiff_t x = 0; x < area.width; ++x)
                alphas[4 * x] = uint8_t(alpha);
        }
    });
}

short tvkClearTransparentPixels(TVK_BITMAP* from, TVK_BITMAP* to)
{
    if (!(from->Type & tvkAlphaTypes))
        return tvkUnsuitable;
    return tvkChange(from, to, nullptr, Pixels::Shallow, [](TVK_BITMAP& picture, const Area&) {
        int red, green, blue, alpha;
        // The position of alpha depends on the type, so it is looked up before the rows are
        // cleared.
        GetComponentIndex(&picture, &red, &green, &blue, &alpha);
        for (int y = 0; y < picture.Height; ++y)
            clearTransparent(tvkRow(&picture, y), alpha, picture.Width);
    });
}
