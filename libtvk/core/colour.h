// Colour profiles, and colour models that end as RGB.
#pragma once

#include "../tvk.h"

// A CMYK picture becomes RGB: through the profile when one is given and fits, else by the plain formula. The
// picture keeps its memory; its rows only get shorter.
void tvkCmykToRgb(TVK_BITMAP* bitmap, bool inverted, const void* profile, int profileSize, int intent);
// The three bytes hold L, a and b; a and b are signed, or have an offset of 128.
void tvkLabToRgb(TVK_BITMAP* bitmap, bool isSigned);
// Puts the picture on white and drops its alpha.
void tvkDropAlpha(TVK_BITMAP* bitmap);
