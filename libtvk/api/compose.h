// Operations that put pictures and colours on each other.
#pragma once

#include "libtvk/api/bitmap.h"

// Pastes a rectangle of one picture into another, with an opacity from 0 to 255. With useAlpha, what is
// transparent in the source lets the destination show through. A destination that cannot take the source's
// colours changes its type.
short tvkBitblt(TVK_BITMAP* from, const int rect[4], TVK_BITMAP* to, int x, int y, int opacity, int useAlpha);
// Repeats a picture to fill the size, with `mirror` every second copy in a row turned left to right.
short tvkImageTiling(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int mirror);

// Moves the picture right and down inside its frame. The colour is red, green, blue and alpha.
enum tvkOffsetMode { tvkOffsetFill, tvkOffsetRepeatEdges, tvkOffsetWrap };
short tvkOffset(TVK_BITMAP* from, TVK_BITMAP* to, int dx, int dy, const unsigned char colour[4], int mode);
// Joins two pictures. The side along which they meet is as long as the first one's.
enum tvkPasteSide { tvkPasteLeft, tvkPasteRight, tvkPasteAbove, tvkPasteBelow };  // of the second picture
short tvkPasteSpecial(TVK_BITMAP* first, TVK_BITMAP* to, TVK_BITMAP* second, unsigned side);

// Counts the pixels that differ in red, green, blue, alpha and in any of them, and draws them red in a new
// picture; the others are faded. For true-colour pictures of one size and type.
enum tvkCompareMode { tvkCompareFaded = 0, tvkCompareOnBlack = 1 };
short tvkCompare(TVK_BITMAP* first, TVK_BITMAP* second, TVK_BITMAP* comparison, int counters[5], int mode);

// The colour (red, green, blue, alpha) as a pixel of the bitmap. A one-bit pixel is 0 or 255.
void tvkColorToPixel(const TVK_BITMAP* bitmap, const unsigned char colour[4], unsigned char pixel[4]);
// Fills the rectangle. The colour is a pixel of the bitmap, for palette pictures red, green and blue.
short tvkDelete(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char colour[4]);
