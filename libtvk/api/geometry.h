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
short tvkRotate(TVK_BITMAP* from, TVK_BITMAP* to, int angle, const unsigned char* background,
                tvkProgress progress, void* data);
short tvkRotateWithFloat(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// As tvkRotateWithFloat, with smooth edges. The background is a colour: red, green, blue, alpha.
short tvkRotate2(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// Without a rectangle a plain copy.
short tvkCrop(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// The old picture lies at one of nine positions: 0 top left, 1 top, 2 top right ... 8 bottom right, others
// the centre. The colour around it is red, green, blue and alpha, by default opaque black.
short tvkCanvasResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, const unsigned char* colour,
                      int position);
