// Operations that paste, tile, join, compare and fill pictures.
#pragma once

#include "libtvk/api/bitmap.h"

// Pastes a rectangle of one picture into another, with an opacity from 0 to 255. With useAlpha, the
// destination shows through where the source is transparent. A destination that cannot hold the source's
// colours is converted to a type that can.
short tvkBitblt(TVK_BITMAP* from, const int rect[4], TVK_BITMAP* to, int x, int y, int opacity, int useAlpha);
// Tiles a picture to fill the given size. With `mirror`, every second tile in a row is flipped horizontally.
short tvkImageTiling(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int mirror);

// Shifts the picture right and down, keeping its size. The fill colour is RGBA.
enum tvkOffsetMode { tvkOffsetFill, tvkOffsetRepeatEdges, tvkOffsetWrap };
short tvkOffset(TVK_BITMAP* from, TVK_BITMAP* to, int dx, int dy, const unsigned char colour[4], int mode);
// Joins two pictures. The edge along which they meet has the length of the first picture's.
enum tvkPasteSide { tvkPasteLeft, tvkPasteRight, tvkPasteAbove, tvkPasteBelow };  // of the second picture
short tvkPasteSpecial(TVK_BITMAP* first, TVK_BITMAP* to, TVK_BITMAP* second, unsigned side);

// Compares two true-colour pictures of the same size and type. Counts the pixels that differ in red, green,
// blue, alpha and in any channel, and makes a picture in which they are red and the others are faded.
enum tvkCompareMode { tvkCompareFaded = 0, tvkCompareOnBlack = 1 };
short tvkCompare(TVK_BITMAP* first, TVK_BITMAP* second, TVK_BITMAP* comparison, int counters[5], int mode);

// Converts an RGBA colour to the bitmap's pixel format. A one-bit pixel is given as 0 or 255.
void tvkColorToPixel(const TVK_BITMAP* bitmap, const unsigned char colour[4], unsigned char pixel[4]);
// Fills the rectangle. The colour is in the bitmap's pixel format; for palette pictures it is RGB.
short tvkDelete(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char colour[4]);
