// The steps of tvkConvert, for pictures of 8 bits a component.
#pragma once

#include "libtvk/api/bitmap.h"

short tvkConvertToBits(TVK_BITMAP* from, TVK_BITMAP* to, short dither);
short tvkConvertToGrey(TVK_BITMAP* from, TVK_BITMAP* to, int levels, short dither);
short tvkConvertToPalette(TVK_BITMAP* from, TVK_BITMAP* to, int colours, short dither);
short tvkConvertToTrueColour(TVK_BITMAP* from, TVK_BITMAP* to, int type);
