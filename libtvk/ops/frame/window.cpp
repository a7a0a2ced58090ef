/*
 * Lets a caller's filter compute output rows from a square window that slides down the picture.
 * WindowRows caches padded rows in a ring, so a move down by one row loads at most one new row.
 * Colours that were premultiplied while loading are divided by alpha again in tvkFinishAlpha,
 * after the filter has run.
 */
#include "libtvk/ops/frame/window.h"

#include <algorithm>
#include <cstring>

#include "libtvk/ops/frame/premultiply.h"

namespace {

// Index of the alpha byte in a four-byte pixel, or of black in CMYK.
int lastByteOf(const TVK_BITMAP& picture)
{
    return picture.Type == tvkTypeArgb || picture.Type == tvkTypeAbgr ? 0 : 3;
}

// Loading and finishing both ask this function, so a row is unpremultiplied exactly when its input
// was premultiplied.
int weightOf(const TVK_BITMAP& picture, const FilterWindow& window)
{
    return picture.Type & tvkAlphaTypes && window.alpha == FilterWindow::Counts ? lastByteOf(picture) : -1;
}

}  // namespace

WindowRows::WindowRows(const TVK_BITMAP& picture, const FilterWindow& window)
    : m_picture(picture),
      m_size(window.size),
      m_before(window.size / 2),
      m_weightedBy(weightOf(picture, window)),
      m_rowBytes(size_t(picture.Width + window.size) * picture.BytePerPixel),
      m_bytes(m_rowBytes * size_t(window.size)),
      m_held(size_t(window.size), -1),
      m_rows(size_t(window.size))
{
}

const uint8_t* const* WindowRows::around(int y, int x)
{
    // The window is laid out in display order and clamped there, before conversion to stored rows.
    // A size of 4 takes two rows above and one below.
    const int top = tvkSeenRow(m_picture, y) - m_before;
    for (int i = 0; i < m_size; ++i) {
        const int seen = std::clamp(top + i, 0, m_picture.Height - 1);
        // A cached row begins m_before pixels left of column 0, so adding x pixels gives the
        // window's left edge for column x.
        m_rows[size_t(i)] = load(tvkSeenRow(m_picture, seen)) + ptrdiff_t(x) * m_picture.BytePerPixel;
    }
    return m_rows.data();
}

uint8_t* WindowRows::load(int y)
{
    // A window covers at most m_size adjacent rows, so no two of them share a slot. With size 3,
    // rows 4, 5 and 6 use slots 1, 2 and 0, and row 7 then replaces row 4.
    const int place = y % m_size, step = m_picture.BytePerPixel, width = m_picture.Width;
    uint8_t* const row = &m_bytes[size_t(place) * m_rowBytes];
    if (m_held[size_t(place)] == y)
        return row;
    m_held[size_t(place)] = y;
    const uint8_t* const pixels = tvkRow(&m_picture, y);
    uint8_t* const start = row + ptrdiff_t(m_before) * step;
    memcpy(start, pixels, size_t(width) * size_t(step));
    for (uint8_t* pixel = row; pixel < start; pixel += step)
        memcpy(pixel, pixels, size_t(step));
    for (uint8_t* pixel = start + ptrdiff_t(width) * step; pixel + step <= row + m_rowBytes; pixel += step)
        memcpy(pixel, pixels + ptrdiff_t(width - 1) * step, size_t(step));
    if (m_weightedBy >= 0)
        tvkPremultiply(row, m_weightedBy, int(m_rowBytes) / step);
    return row;
}

void tvkFinishAlpha(const TVK_BITMAP& from, int y, const Area& area, const FilterWindow& window, uint8_t* row)
{
    const uint8_t hidden[4] = {};
    if (const int alpha = weightOf(from, window); alpha >= 0) {
        tvkUnpremultiply(row, alpha, area.width, hidden);
    } else if (from.BytePerPixel == 4 && window.alpha == FilterWindow::Stays) {
        // The old alpha is read from the source after the filter has written its row, so source
        // and result must be separate bitmaps.
        const uint8_t* const old = tvkRow(&from, y) + ptrdiff_t(area.x) * 4;
        for (int i = lastByteOf(from); i < 4 * area.width; i += 4)
            row[i] = old[i];
    }
}

short tvkWindowFilter(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const FilterWindow& window,
                      const RowFilter& filter)
{
    const auto redraw = [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
        WindowRows rows(source, window);
        const int step = source.BytePerPixel;
        for (int y = area.y; y < area.y + area.height; ++y) {
            uint8_t* const out = tvkRow(&result, y) + ptrdiff_t(area.x) * step;
            filter(rows.around(y, area.x), step, out, area.width * step);
            tvkFinishAlpha(source, y, area, window, out);
        }
    };
    return tvkRedraw(from, to, rect, Pixels::Colours, redraw);
}
