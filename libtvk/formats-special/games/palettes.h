// Fixed palettes, as 0xRRGGBB, of games whose textures hold only indexes.
#pragma once

#include <cstdint>

extern const uint32_t Quake2Palette[256];
extern const uint32_t GafPalette[256];
