/*
 * Decoded bytes gather in one row buffer, and endRow hands each finished row to ReadBlock and
 * counts it off. putAcross and repeat run over row boundaries by calling endRow themselves. Once
 * the last row is out or ReadBlock returns nonzero, m_rowsLeft is 0 and later data are dropped.
 */
#include <algorithm>

#include "libtvk/core/module.h"

RowFeeder::RowFeeder(_ld_fileio* context, const _ld_info& info)
    : m_context(context),
      m_buffer(info.Buffer),
      m_rowBytes(tvkStoredRowBytes(info)),
      m_height(info.Height),
      m_rows(tvkStoredRowCount(info)),
      m_rowsLeft(m_rows)
{
}

RowFeeder::~RowFeeder()
{
    if (m_used > 0)
        endRow();
    ExitReadBlock(m_context, m_paletteKind, m_paletteBits, m_palette);
}

// A full row is held back until more data come, because its end-of-row code may follow. The last row is not.
void RowFeeder::putAcross(const unsigned char* data, size_t size)
{
    while (size > 0 && m_rowsLeft > 0) {
        if (room() == 0)
            endRow();
        const size_t part = std::min(size, size_t(room()));
        memcpy(m_buffer + m_used, data, part);
        m_used += int(part);
        data += part;
        size -= part;
        if (room() == 0 && m_rowsLeft == 1)
            endRow();
    }
}

void RowFeeder::put(ByteReader& in, size_t size)
{
    const size_t there = std::min(size, in.left());
    if (there > 0)
        put(in.take(there), there);
    in.skip(size - there);
}

void RowFeeder::repeat(const void* pixel, size_t size, size_t count)
{
    // Holds whole pixels, so the pattern carries on unbroken from one put to the next: a 3-byte
    // pixel fits 85 times and uses 255 bytes. size must be from 1 to 256.
    unsigned char run[256];
    const size_t most = sizeof run / size;
    for (size_t i = 0; i < std::min(count, most); ++i)
        memcpy(run + i * size, pixel, size);
    while (count > 0 && m_rowsLeft > 0) {
        const size_t part = std::min(count, most);
        put(run, part * size);
        count -= part;
    }
}

void RowFeeder::endRow()
{
    if (m_rowsLeft == 0)
        return;
    memset(m_buffer + m_used, 0, size_t(room()));
    m_used = 0;
    const int done = m_rows - m_rowsLeft;
    // With a height of 100, done = 250 means plane 2 and entry 50 of m_order.
    m_stop =
        ReadBlock(m_context, done / m_height, m_order.empty() ? -1 : m_order[size_t(done % m_height)], 1);
    --m_rowsLeft;
    if (m_stop)
        m_rowsLeft = 0;
}

void RowFeeder::endPicture()
{
    if (m_used > 0)
        endRow();
    m_rowsLeft = 0;
}
