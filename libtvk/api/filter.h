// Operations that blur, sharpen and find edges.
#pragma once

#include <cstdint>

#include "libtvk/api/bitmap.h"

// Neighbourhood filters. Pictures with a palette or with few grey levels are converted to RGB or grey first.
struct TVK_KERNEL {
    int16_t Size;        // rows and columns, 1 to 7
    int16_t Matrix[49];  // factors, row by row
    int16_t Divisor, Bias;
};
short tvkConvolve(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const TVK_KERNEL* kernel);
short tvkConvolveIndex(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int preset);  // 0 to 11
short tvkEnhanceDetail(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEnhanceFocus(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkFocusRestoration(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdgeDetectLight(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdgeDetectMedium(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdgeDetectHeavy(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEmboss(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEmbossMore(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkSobel(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdge2(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkAverage(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);       // 2 to 15
short tvkBlurGaussian(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);  // 2 to 25
short tvkReduceNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Rank filters, applied to each channel separately. The size is 2 to 15.
short tvkMaximum(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
short tvkMinimum(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
short tvkMedianBox(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
short tvkMedianCross(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
// The strength of these four goes from 0 to 100.
short tvkSoften(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkBlur(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkEdge(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkSharpen(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkEmbossEx(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int distance);
// Sobel edges, of each channel or of the brightness: white on black, or with `overlay` dark on the picture.
short tvkSobel2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength, int overlay,
                int luminance);
short tvkStackBlur(TVK_BITMAP* from, TVK_BITMAP* to, int radius);  // 1 to 254
// Motion blur over a distance in pixels. The angle is in degrees, counter-clockwise from the right. The quick
// form blends a few shifted copies; the other averages along the line.
short tvkQuickMotionBlur(TVK_BITMAP* from, TVK_BITMAP* to, int angle, int distance);
short tvkMotionBlur(TVK_BITMAP* from, TVK_BITMAP* to, int angle, int distance);
// Amplifies the difference from a blurred copy by `amount`, unless twice the difference is below the
// threshold.
short tvkUnsharpMask(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius, double amount,
                     double threshold);

// Miniature effect: sharp along the line through the two points, and blurred by the full radius at `width`
// pixels from it.
short tvkTiltShift(TVK_BITMAP* from, TVK_BITMAP* to, int x1, int y1, int x2, int y2, int radius, int width);
