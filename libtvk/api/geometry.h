// Operations that resize, rotate, flip and crop pictures.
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
// Resamples in linear light, assuming a gamma of 2.2.
short tvkResizeInLinearLight(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, short filter);
short tvkResizeEx(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int flags, short filter);
short tvkFlipHorizontal(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkFlipVertical(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// These two take the background in the picture's own pixel format.
short tvkRotate(TVK_BITMAP* from, TVK_BITMAP* to, int angle, const unsigned char* background,
                tvkProgress progress, void* data);
short tvkRotateWithFloat(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// These two take the background as RGBA. The first keeps the pixel type and uses the nearest colour that it
// can hold; the second anti-aliases the edges.
short tvkRotateOnColour(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char background[4], double angle);
short tvkRotate2(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// Copies the whole picture if the rectangle is null.
short tvkCrop(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Places the picture on a new canvas, at one of nine positions: 0 top left, 1 top, 2 top right ... 8 bottom
// right; any other value centres it. The canvas colour is RGBA, by default opaque black.
short tvkCanvasResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, const unsigned char* colour,
                      int position);

// These three crop away the background, that is, pixels within the tolerance of the RGBA colour. In a
// transparent picture a colour with alpha 0 matches all transparent pixels. Without a colour, that of the
// first stored pixel is used. A picture that is all background is left unchanged.
enum tvkSides { tvkSideTop = 1, tvkSideBottom = 2, tvkSideLeft = 4, tvkSideRight = 8, tvkAllSides = 255 };
short tvkAutoCropEx(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance,
                    unsigned sides);
short tvkAutoCrop(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance);
// Also removes background rows and columns inside the picture, except in one-bit pictures.
short tvkZealousCrop(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance);

// Straightens a scanned page by its lines of text, by up to 7 degrees. A pixel counts as ink if a channel is
// below the threshold (0 to 1). The RGBA background fills the corners; the rectangle is not used.
short tvkDeskew2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char background[4],
                 double threshold, int smooth);
// Takes the angle from the leftmost and the rightmost dark pixel in the rectangle. Not for true colour.
short tvkDeskew(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char background[4]);
