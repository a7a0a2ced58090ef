// From one pixel type to another.
#include "convert.h"

#include <cstring>

#include "pixels.h"

namespace {

// Indexed by the distance of a code from the first of its group, so the order in these three
// tables must match the order of the codes.
const int greyLevels[] = {4, 8, 16, 32, 64, 128, 216, 256};
const int paletteColours[] = {8, 16, 32, 64, 128, 216, 256};
const int trueColourTypes[] = {tvkTypeRgb, tvkTypeRgba, tvkTypeBgr, tvkTypeAbgr, tvkTypeBgra, tvkTypeArgb};

// Components of 10 and 12 bits lie in the low bits of their word.
short cutToBytes(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // Keeps the top 8 bits of a component: with 10 bits, 1023 >> 2 gives 255.
    const int bits = from->BitsPerComponent, shift = bits == 10 ? 2 : bits == 12 ? 4 : 8;
    return tvkBuild(from, to, from->Type, from->Width, from->Height, [&](TVK_BITMAP& result) {
        // The result has one byte per component, so its bytes per pixel are also the number of
        // components.
        const int components = from->Width * result.BytePerPixel;
        for (int y = 0; y < from->Height; ++y) {
            const unsigned char* const words = tvkRow(from, y);
            unsigned char* const bytes = tvkRow(&result, y);
            for (int i = 0; i < components; ++i) {
                uint16_t word;
                memcpy(&word, words + 2 * i, sizeof word);
                bytes[i] = (unsigned char)(word >> shift);
            }
        }
    });
}

// Picks the conversion by the range that the code falls in. The dither option has no effect on
// true colour.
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

}  // namespace

// Deep components are cut to bytes first. Without a separate target that happens in the picture
// itself, and the conversion below goes on from there. With one, the bytes go to a temporary
// picture, which is freed whether or not its conversion succeeds.
short tvkConvert(TVK_BITMAP* from, TVK_BITMAP* to, short code, short option)
{
    if (from->BitsPerComponent > 8) {
        TVK_BITMAP bytes;
        if (const short stop = cutToBytes(from, to ? &bytes : nullptr))
            return stop;
        if (to) {
            const short result = tvkConvert(&bytes, to, code, option);
            tvkFree(&bytes);
            return result;
        }
    }
    // Must be read before the conversion, which may work in place and change the type.
    const int oldType = from->Type;
    if (const short stop = convert(from, to, code, option))
        return stop;
    // A profile describes the numbers of its own colour model only.
    TVK_BITMAP* const result = to ? to : from;
    if (!(oldType & tvkRgbTypes && result->Type & tvkRgbTypes))
        tvkRemoveMetadata(&result->Metadata, tvkMetaIcc);
    return tvkOk;
}
