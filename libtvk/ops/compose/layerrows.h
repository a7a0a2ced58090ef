// Maps the rows of a layer onto a picture of a different size.
#pragma once

#include "libtvk/ops/frame/rows.h"

class LayerRows {
public:
    // The layer is stretched to fit, or tiled from the top left. It has up to 8 bits per component.
    LayerRows(const TVK_BITMAP& layer, int width, int height, bool isStretched);

    // y is a display row. Red is in the lowest byte of a pixel, alpha in the highest.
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
