// The rows of a second picture, as they lie over a first one of another size.
#pragma once

#include "libtvk/ops/frame/rows.h"

class LayerRows {
public:
    // Stretched so that the corners meet, or repeated from the top left. Of up to 8 bits a component.
    LayerRows(const TVK_BITMAP& layer, int width, int height, bool isStretched);

    // By the height at which it is seen; red is in the lowest byte of a pixel, alpha in the highest.
    const uint32_t* row(int y);

private:
    int placeOf(int place, int length, int layerLength) const;

    const TVK_BITMAP& m_layer;
    const int m_height;
    const bool m_isStretched;
    ColourRows m_rows;
    std::vector<int> m_columns;
    std::vector<uint32_t> m_pixels;
};
