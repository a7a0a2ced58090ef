#pragma once

#include "libtvk/api/bitmap.h"

// Whether a picture of a type with alpha has no transparent pixel.
bool tvkIsOpaque(const TVK_BITMAP& bitmap);
