// Operations on tones and colours.
#pragma once

#include "libtvk/api/bitmap.h"

// Each level becomes its entry of the table. Alpha stays; of palette pictures the colour map changes,
// whatever the rectangle.
short tvkApplyLut(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char table[256]);
// The same with tables for red, green and blue, one after another. Greys go through that for red.
short tvkApplyLutMore(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char tables[768]);

// Above 1 the middle tones become lighter.
short tvkGamma(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double gamma);

// Colours nearer than the tolerance count as the same; 0 and palette pictures ask for exactly this one.
short tvkReplaceColorEx(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3],
                        int tolerance);
short tvkReplaceColor(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3]);
// In an ellipse that fills the rectangle.
short tvkRedEyes(TVK_BITMAP* bitmap, const int rect[4]);
// Hue from 0 to 360 degrees, lightness and saturation from 0 to 1.
void tvkRgbToHls(int red, int green, int blue, double* hue, double* lightness, double* saturation);
