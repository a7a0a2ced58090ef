#pragma once

#include "libtvk/api/bitmap.h"

struct Point {
    double x, y;
};

// Where the line at height y + 0.5 enters and leaves a turned picture: the first two edges that it crosses
// count, and 0 stands for a missing one.
void rotatedRowSpan(const Point corners[4], double y, double* low, double* high);

// Turns by any angle, without smoothing.
short rotateByAngle(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);
