// Operations that change the size of a picture or the place of its pixels.
#pragma once

#include "libtvk/api/bitmap.h"

enum tvkResampleFilter : short {
    tvkFilterAverage = 0,
    tvkFilterNearest = 2,
    tvkFilterHermite = 3,
    tvkFilterGaussian = 4,
    tvkFilterBell = 5,
    tvkFilterBSpline = 6,
    tvkFilterMitchell = 7,
    tvkFilterLanczos = 8,
    tvkFilterHanning = 9,
    tvkFilterCubic = 10,
    tvkFilterLanczos2 = 11,
};

enum tvkResizeFlags { tvkResizeKeepAspect = 1, tvkResizeEnlarge = 2, tvkResizeOrientBox = 4 };

short tvkResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, short filter);
short tvkResizeInRGB(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, tvkProgress progress,
                     void* data);
// Mixes amounts of light, for a gamma of 2.2.
short tvkResizeInLinearLight(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, short filter);
short tvkResizeEx(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int flags, short filter);
short tvkFlipHorizontal(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkFlipVertical(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// The background of these two is a pixel as the picture stores it.
short tvkRotate(TVK_BITMAP* from, TVK_BITMAP* to, int angle, const unsigned char* background,
                tvkProgress progress, void* data);
short tvkRotateWithFloat(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// The background of these two is a colour: red, green, blue, alpha. The first keeps the pixel type and takes
// the nearest colour that it has; the second smooths the edges.
short tvkRotateOnColour(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char background[4], double angle);
short tvkRotate2(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// Without a rectangle a plain copy.
short tvkCrop(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// The old picture lies at one of nine positions: 0 top left, 1 top, 2 top right ... 8 bottom right, others
// the centre. The colour around it is red, green, blue and alpha, by default opaque black.
short tvkCanvasResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, const unsigned char* colour,
                      int position);

// These three cut away the background: pixels no further from the colour (red, green, blue, alpha) than the
// tolerance. In a transparent picture a colour with alpha 0 stands for all that is transparent; without a
// colour that of the first stored pixel counts. A picture that is all background stays whole.
enum tvkSides { tvkSideTop = 1, tvkSideBottom = 2, tvkSideLeft = 4, tvkSideRight = 8, tvkAllSides = 255 };
short tvkAutoCropEx(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance,
                    unsigned sides);
short tvkAutoCrop(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance);
// Also rows and columns in the middle, except of one-bit pictures.
short tvkZealousCrop(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance);

// Straightens a scanned page by its lines of text, up to 7 degrees. Ink is what has a channel below the
// threshold, from 0 to 1. The background (red, green, blue, alpha) fills the corners; the rectangle is not
// used.
short tvkDeskew2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char background[4],
                 double threshold, int smooth);
// By the leftmost and the rightmost dark pixel in the rectangle. Not for true colours.
short tvkDeskew(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char background[4]);
