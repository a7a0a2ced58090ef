// Chooses the colours of a palette for a picture.
#pragma once

#include <cstdint>
#include <vector>

#include "libtvk/ops/frame/rows.h"

// The histogram cells have 5 bits of red, 6 of green and 5 of blue.
inline int tvkColourCell(int red, int green, int blue)
{
    return red >> 3 << 11 | green >> 2 << 5 | blue >> 3;
}
const int tvkColourCells = 1 << 16;

struct PaletteQuantiser {
    int wanted;                                                            // colours, from 2 to 256
    std::vector<uint32_t> pixels = std::vector<uint32_t>(tvkColourCells);  // of each cell
    Colour colours[256] = {};                                              // the palette
    int made = 0;                                                          // colours in it
};

// Median cut. There can be fewer colours than wanted.
void select_colors(PaletteQuantiser* quantiser);
