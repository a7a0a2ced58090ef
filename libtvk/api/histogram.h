// Histograms and colour counts.
#pragma once

#include "libtvk/api/bitmap.h"

// Four histograms of 256 entries: luminance, red, green and blue. Grey and palette pictures fill only the
// first. One-bit pictures are not counted: each histogram holds a 1 at level 0.
void tvkCreateAllHistogram(const TVK_BITMAP* bitmap, int histogram[1024]);
void tvkCreateHistogramOnLuminance(const TVK_BITMAP* bitmap, int histogram[256]);

// The number of distinct colours, ignoring alpha; -1 when out of memory. With a limit above 0, counting a
// true-colour picture stops at limit + 1.
int tvkGetCountColors(const TVK_BITMAP* bitmap, int limit);
