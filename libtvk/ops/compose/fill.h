// Solid fills.
#pragma once

#include "libtvk/ops/frame/frame.h"

// Index of the palette entry nearest to the colour, ignoring `leftOut`. The lowest index wins a tie.
int tvkNearestEntry(const TVK_BITMAP& palettePicture, int red, int green, int blue, int leftOut = -1);

// These two take a pixel as tvkColorToPixel gives it.
void tvkFillArea(TVK_BITMAP& picture, const Area& area, const unsigned char* pixel);
// Fills columns `from` to `to`, inclusive, of a display row, clipped to the picture.
void fillRowSpan(TVK_BITMAP* picture, int from, int row, int to, const unsigned char* pixel);

// The colour is red, green, blue and alpha.
void fillBitmapWithColor(TVK_BITMAP* picture, const unsigned char colour[4]);
