// Conversion of other colour models to RGB.
#pragma once

#include "libtvk/api/bitmap.h"

// Converts CMYK to RGB in place. Uses the CMYK profile in the metadata, or else the profile at the given
// path, or else the simple formula.
void tvkCmykToRgb(TVK_BITMAP* bitmap, bool inverted, const _tvk_metadatentry* metadata,
                  const char* otherProfile, int intent);
// The first three bytes hold L, a and b; a and b are signed, or have an offset of 128.
void tvkLabToRgb(TVK_BITMAP* bitmap, bool isSigned);
// Composites the picture over white and removes its alpha channel.
void tvkDropAlpha(TVK_BITMAP* bitmap);
