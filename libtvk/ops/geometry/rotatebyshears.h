#pragma once

#include "libtvk/api/bitmap.h"

// Rotates a picture with 8-bit components by up to 45 degrees, anticlockwise in stored row order, with
// anti-aliased edges. `background` is one pixel in the picture's format.
short tvkRotateByShears(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);
