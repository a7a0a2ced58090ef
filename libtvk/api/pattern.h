// Operations that turn a picture into a pattern: symmetry, halftones and cells. They reject one-bit pictures.
#pragma once

#include "libtvk/api/bitmap.h"

// Mirrors the left half onto the right, the top onto the bottom, or with any other mode both.
enum tvkSymmetryMode { tvkSymmetryLeft, tvkSymmetryTop, tvkSymmetryBoth };
short tvkSymmetry(TVK_BITMAP* from, TVK_BITMAP* to, int mode);
short tvkKaleidoscope(TVK_BITMAP* from, TVK_BITMAP* to, int sides, double radians);

// Each channel becomes 0 or 255, by one of six dot patterns.
short tvkHalftone(TVK_BITMAP* from, TVK_BITMAP* to, unsigned pattern);
// The four halftone screens of colour printing. The frequency is in dots per pixel.
short tvkHalftone2(TVK_BITMAP* from, TVK_BITMAP* to, double frequency);
// Black and white with rounded outlines. The last argument is not used.
short tvkStamp(TVK_BITMAP* from, TVK_BITMAP* to, int radius, int = 0);
// Divides the picture into `count` randomly placed cells, each filled with its mean colour.
short tvkPixelate(TVK_BITMAP* from, TVK_BITMAP* to, int count);
