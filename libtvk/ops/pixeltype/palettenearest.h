// Finds the nearest colour of a palette. What has been found once is remembered for the colours around it.
#pragma once

#include <cstdint>
#include <vector>

#include "libtvk/ops/pixeltype/palettecut.h"

class NearestColours {
public:
    NearestColours(const Colour* palette, int count)
        : m_palette(palette), m_count(count), m_found(tvkColourCells)
    {
    }

    int index(int red, int green, int blue)
    {
        const size_t cell = size_t(tvkColourCell(red, green, blue));
        if (!m_found[cell])
            fillBlock(red, green, blue);
        return m_found[cell] - 1;
    }

private:
    void fillBlock(int red, int green, int blue);

    const Colour* m_palette;
    int m_count;
    std::vector<uint16_t> m_found;  // index plus 1 for each cell, 0 when nobody has asked yet
};
