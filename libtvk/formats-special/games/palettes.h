// The fixed colours of games whose textures hold only indexes, as 0xRRGGBB.
#pragma once

#include <cstdint>

extern const uint32_t Quake2Palette[256];
extern const uint32_t GafPalette[256];
