// Finds the nearest colour in a palette. Results are computed and cached for a block of colours at a time.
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
    std::vector<uint16_t> m_found;  // palette index + 1 for each cell; 0 if not yet computed
};
