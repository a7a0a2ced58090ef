// The colour of a corner, for actions that take it for the picture's background.
#pragma once

#include <array>
#include <cstdint>

#include "libtvk/api/bitmap.h"

enum Corner { cornerTopLeft, cornerTopRight, cornerBottomLeft, cornerBottomRight };

// Red, green, blue and alpha; a picture without transparency is opaque. Corners are those of the picture as
// it is shown.
std::array<uint8_t, 4> cornerColour(const TVK_BITMAP& bitmap, int corner);
