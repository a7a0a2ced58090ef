// From one pixel type to another.
#include "libtvk/ops/pixeltype/convert.h"

#include "libtvk/api/compose.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// convert() subtracts the first code of a range to index these three tables, so their order and
// length must follow the tvkTo codes.
const int greyLevels[] = {4, 8, 16, 32, 64, 128, 216, 256};
const int paletteColours[] = {8, 16, 32, 64, 128, 216, 256};
const int trueColourTypes[] = {tvkTypeRgb, tvkTypeRgba, tvkTypeBgr, tvkTypeAbgr, tvkTypeBgra, tvkTypeArgb};

short convert(TVK_BITMAP* from, TVK_BITMAP* to, short code, short dither)
{
    if (!(from->Type & (tvkTypeBit | tvkTypeGrey | tvkTypePalette | tvkRgbTypes)))
        return tvkUnsuitable;
    if (code == tvkToBits)
        return tvkConvertToBits(from, to, dither);
    if (code >= tvkToGrey4 && code <= tvkToGrey)
        return tvkConvertToGrey(from, to, greyLevels[code - tvkToGrey4], dither);
    if (code >= tvkToPalette8 && code <= tvkToPalette)
        return tvkConvertToPalette(from, to, paletteColours[code - tvkToPalette8], dither);
    if (code >= tvkToRgb && code <= tvkToArgb)
        return tvkConvertToTrueColour(from, to, trueColourTypes[code - tvkToRgb]);
    return tvkUnsuitable;
}

bool holdsRgb(int type)
{
    return type & (tvkTypePalette | tvkRgbTypes);
}

}  // namespace

short tvkConvert(TVK_BITMAP* from, TVK_BITMAP* to, short code, short option)
{
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        // An ICC profile is valid only for its own colour model. Convert to sRGB first, so that the picture
        // looks the same without it.
        const int oldType = source->Type;
        // True when the conversion crosses between grey and colour, for example from a palette
        // picture with a grey code. The comparison counts on the bit and grey codes being lower
        // than tvkToPalette8.
        if (holdsRgb(oldType) != (code >= tvkToPalette8) && !tvkIsSrgb(source)) {
            OwnedBitmap srgb;
            if (const short stop = tvkConvertToSrgb(source, &srgb))
                return stop;
            // The temporary picture is converted in place, so a stop here comes before handOver
            // has passed anything on.
            const short stop = convert(&srgb, nullptr, code, option);
            return stop ? stop : srgb.handOver(source, target);
        }
        if (const short stop = convert(source, target, code, option))
            return stop;
        TVK_BITMAP* const result = target ? target : source;
        // Looks at the type that came out instead of the code: a grey picture sent to a palette
        // can stay grey, and then its profile still fits.
        if (holdsRgb(oldType) != holdsRgb(result->Type))
            tvkRemoveMetadata(&result->Metadata, tvkMetaIcc);
        return tvkOk;
    });
}

short tvkMakeTrueColour(TVK_BITMAP* bitmap)
{
    // Any RGB layout counts as done, so callers must not expect one channel order.
    if (bitmap->Type & tvkRgbTypes)
        return bitmap->BitsPerComponent > 8 ? tvkCutToBytes(bitmap, nullptr) : short(tvkOk);
    return tvkConvert(bitmap, nullptr, tvkIsTransparent(*bitmap) ? tvkToRgba : tvkToRgb, tvkDitherNone);
}

short tvkMakeRoomForColour(TVK_BITMAP* bitmap, const unsigned char colour[4])
{
    const bool isSeeThrough = colour[3] < 255;
    // A see-through colour needs an alpha channel, which an opaque picture gets here before its
    // colours are searched.
    if (isSeeThrough && !tvkIsTransparent(*bitmap) && bitmap->Type != tvkTypeCmyk)
        return tvkConvert(bitmap, nullptr, tvkToRgba, tvkDitherNone);
    if (bitmap->Type & tvkTrueColourTypes)
        return tvkOk;
    unsigned char pixel[4];
    tvkColorToPixel(bitmap, colour, pixel);
    Colour colours[256];
    tvkGetColours(*bitmap, colours);
    const Colour& nearest = colours[bitmap->Type == tvkTypeBit ? pixel[0] & 1 : pixel[0]];
    // The entry found may only be close, so its colour is compared exactly. If grey 100 is wanted
    // and the nearest entry is 102, the picture becomes true colour.
    const bool isThere = nearest.red == colour[0] && nearest.green == colour[1] &&
                         nearest.blue == colour[2] &&
                         (!tvkIsTransparent(*bitmap) || nearest.alpha == colour[3]);
    return isThere ? short(tvkOk) : tvkMakeTrueColour(bitmap);
}
