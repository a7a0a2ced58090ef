#pragma once

#include "libtvk/api/bitmap.h"

struct Point {
    double x, y;
};

// The x range in which the scan line y + 0.5 crosses the rotated picture. The first two edge crossings are
// used; a missing one counts as 0.
void rotatedRowSpan(const Point corners[4], double y, double* low, double* high);

// Rotates by any angle, with nearest-neighbour sampling.
short rotateByAngle(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);
