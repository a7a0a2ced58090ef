// Colour tables of files, in the layouts of tvkPaletteKind, and the colour map of a bitmap.
#pragma once

#include "libtvk/core/module.h"

// Added to a kind of four values by a reader whose format leaves no doubt that the fourth is alpha.
const int PaletteSureAlpha = 0x20;

// Fills a map of tvkColorMapSize bytes from `count` colours of so many bits a value.
void tvkReadPalette(int kind, int bits, const unsigned char* palette, int count, unsigned char* map);
// The other way. The room takes 4 values of 2 bytes for each colour.
void tvkWritePalette(int kind, int bits, const unsigned char* map, int count, unsigned char* palette);
