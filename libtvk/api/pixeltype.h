// Operations that change the type of the pixels or their transparency.
#pragma once

#include "libtvk/api/bitmap.h"

// These three take colours as red, green and blue.
short tvkMergeWithAlpha(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char background[3]);
short tvkRemoveAlpha(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkSetAlpha(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char transparent[3]);
// Sets the alpha of every pixel. A picture without an alpha channel becomes RGBA.
short tvkAddAlpha(TVK_BITMAP* from, TVK_BITMAP* to, int alpha);
// Makes colours within the tolerance transparent; a tolerance of 0 matches exactly. The result is RGBA.
short tvkHideColor(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[3], int tolerance);
// Clears the colour of fully transparent pixels. Returns tvkUnsuitable without an alpha channel.
short tvkClearTransparentPixels(TVK_BITMAP* from, TVK_BITMAP* to);

// Target types of tvkConvert. The number in a name is the count of levels or colours.
enum tvkConversion : short {
    tvkToBits = 1,
    tvkToGrey4 = 2,
    tvkToGrey8,
    tvkToGrey16,
    tvkToGrey32,
    tvkToGrey64,
    tvkToGrey128,
    tvkToGrey216,
    tvkToGrey,
    tvkToPalette8 = 12,
    tvkToPalette16,
    tvkToPalette32,
    tvkToPalette64,
    tvkToPalette128,
    tvkToPalette216,
    tvkToPalette,
    tvkToRgb = 19,
    tvkToRgba,
    tvkToBgr,
    tvkToAbgr,
    tvkToBgra,
    tvkToArgb,
};

enum tvkDither : short {
    tvkDitherNone = 0,
    tvkDitherOrdered = 1,
    tvkDitherHalftone45 = 2,  // the halftones are for tvkToBits only
    tvkDitherHalftone90 = 3,
    tvkDitherDiffusion = 5,
};

short tvkConvert(TVK_BITMAP* from, TVK_BITMAP* to, short code, short option);
// Prepares a picture for operations that add colour. One-bit, grey and palette pictures become RGB, or RGBA
// if they have transparency. Other RGB layouts are left as they are.
short tvkMakeTrueColour(TVK_BITMAP* bitmap);
// The same, but only if the picture cannot show this colour (RGBA) exactly. For backgrounds that are added.
short tvkMakeRoomForColour(TVK_BITMAP* bitmap, const unsigned char colour[4]);
short tvkToColorsAdaptive(TVK_BITMAP* from, TVK_BITMAP* to, short colours, short dither);
