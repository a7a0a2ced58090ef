// Areas of one colour.
#pragma once

#include "libtvk/ops/frame/frame.h"

// The first of the entries that are nearest to the colour.
int tvkNearestEntry(const TVK_BITMAP& palettePicture, int red, int green, int blue, int leftOut = -1);

// These two take a pixel as tvkColorToPixel gives it.
void tvkFillArea(TVK_BITMAP& picture, const Area& area, const unsigned char* pixel);
// From one column to another, both filled too, in a row as it is seen. What lies outside is left out.
void fillRowSpan(TVK_BITMAP* picture, int from, int row, int to, const unsigned char* pixel);

// The colour is red, green, blue and alpha.
void fillBitmapWithColor(TVK_BITMAP* picture, const unsigned char colour[4]);
