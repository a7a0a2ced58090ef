/*
 * Makes a layer look as large as the picture by picking pixels, without blending neighbours. The
 * constructor works out the source column for each column once, and row gathers one line from
 * them. Its result lies in a buffer that the next call overwrites, and the layer must outlive the
 * object.
 */
#include "libtvk/ops/compose/layerrows.h"

LayerRows::LayerRows(const TVK_BITMAP& layer, int width, int height, bool isStretched)
    : m_layer(layer), m_height(height), m_isStretched(isStretched), m_rows(layer), m_pixels(size_t(width))
{
    for (int x = 0; x < width; ++x)
        m_columns.push_back(placeOf(x, width, layer.Width));
}

int LayerRows::placeOf(int place, int length, int layerLength) const
{
    // Tiling starts again after each layer length, so place 7 in a layer of 5 is 2.
    if (!m_isStretched)
        return place % layerLength;
    // The first and last places meet the ends of the layer: from 5 places to 3, place 4 gives 4 *
    // 2 / 4 = 2. A length of 1 would divide by zero.
    return length > 1 ? int(int64_t(place) * (layerLength - 1) / (length - 1)) : 0;
}

const uint32_t* LayerRows::row(int y)
{
    const Colour* const colours = m_rows.row(tvkSeenRow(m_layer, placeOf(y, m_height, m_layer.Height)));
    uint32_t* pixel = m_pixels.data();
    // At equal widths both ways of mapping give each column itself, so the row can be copied
    // whole.
    if (m_pixels.size() == size_t(m_layer.Width))
        memcpy(pixel, colours, m_pixels.size() * sizeof *pixel);
    else
        for (const int column : m_columns)
            memcpy(pixel++, colours + column, sizeof *pixel);
    return m_pixels.data();
}
