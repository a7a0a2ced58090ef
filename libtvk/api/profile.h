// Colour profiles.
#pragma once

#include "libtvk/api/bitmap.h"

void tvkConvertIccProfile(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded,
                          bool blackPoint, int intent);
