// Conversion between the palettes of files, in the layouts of tvkPaletteKind, and a bitmap's colour map.
#pragma once

#include "libtvk/core/module.h"

// A reader adds this to a four-component kind if its format guarantees that the fourth component is alpha.
const int PaletteSureAlpha = 0x20;

// Fills a map of tvkColorMapSize bytes from `count` colours with `bits` bits per component.
void tvkReadPalette(int kind, int bits, const unsigned char* palette, int count, unsigned char* map);
// The reverse. The destination needs room for 4 components of 2 bytes per colour.
void tvkWritePalette(int kind, int bits, const unsigned char* map, int count, unsigned char* palette);
