// Puts the layers of a Photoshop document over each other.
#pragma once

#include "libtvk/api/bitmap.h"

bool tvkBlendsAsPsd(uint32_t blending);  // whether the mode is known

// Lays an RGBA picture over another one. The blending is one that is known. A clipped layer leaves the alpha
// below as it is.
short tvkBlendAsPsd(TVK_BITMAP* layer, TVK_BITMAP* below, int left, int top, uint32_t blending, int opacity,
                    bool isClipped);
