// Colour models that end as RGB.
#pragma once

#include "libtvk/api/bitmap.h"

// A CMYK picture becomes RGB: through the profile in its metadata, else through the other one (a path), when
// there are such and they are for inks, else by the plain formula. The picture keeps its memory; its rows
// only get shorter.
void tvkCmykToRgb(TVK_BITMAP* bitmap, bool inverted, const _tvk_metadatentry* metadata,
                  const char* otherProfile, int intent);
// The first three bytes hold L, a and b; a and b are signed, or have an offset of 128.
void tvkLabToRgb(TVK_BITMAP* bitmap, bool isSigned);
// Puts the picture on white and drops its alpha.
void tvkDropAlpha(TVK_BITMAP* bitmap);
