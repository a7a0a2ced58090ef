// What is counted in a picture.
#pragma once

#include "libtvk/api/bitmap.h"

// The pixels of each level of luminance, red, green and blue. Grey and palette pictures have the first of
// these only. Of a one-bit picture nothing is counted: each histogram holds a 1 at level 0.
void tvkCreateAllHistogram(const TVK_BITMAP* bitmap, int histogram[1024]);
void tvkCreateHistogramOnLuminance(const TVK_BITMAP* bitmap, int histogram[256]);

// Different colours, whatever their alpha; -1 without memory. With a limit above 0, counting a true-colour
// picture ends at limit + 1.
int tvkGetCountColors(const TVK_BITMAP* bitmap, int limit);
