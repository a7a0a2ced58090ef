#pragma once

#include "libtvk/api/result.h"

// Collects decoded bytes into rows and passes each row to the pipeline; for use after InitializeReadBlock has
// succeeded. The destructor passes on an unfinished row and calls ExitReadBlock, also after an error.
// Separate planes follow each other, each with all its rows.
class RowFeeder {
public:
    RowFeeder(_ld_fileio* context, const _ld_info& info);
    ~RowFeeder();
    RowFeeder(const RowFeeder&) = delete;
    RowFeeder& operator=(const RowFeeder&) = delete;

    // The palette must outlive the feeder.
    void setPalette(int kind, int bits, const void* palette)
    {
        m_paletteKind = kind;
        m_paletteBits = bits;
        m_palette = palette;
    }
    // The file holds its rows in this order instead of from the first to the last.
    void setOrder(std::vector<int> rows) { m_order = std::move(rows); }

    // No more rows are wanted: all have been delivered, or the caller has stopped the load.
    bool done() const { return m_rowsLeft == 0; }
    // The bytes that the current row already has, and that it still lacks.
    int used() const { return m_used; }
    int room() const { return m_rowBytes - m_used; }

    // These continue into the next row. For formats with end-of-row codes, put at most room() bytes and call
    // endRow.
    void put(const void* data, size_t size)
    {
        if (size >= size_t(room()))
            return putAcross(static_cast<const unsigned char*>(data), size);
        memcpy(m_buffer + m_used, data, size);
        m_used += int(size);
    }
    void put(ByteReader& in, size_t size);  // fewer when the file ends before
    void fill(unsigned char value, size_t count)
    {
        if (count >= size_t(room()))
            return repeat(&value, 1, count);
        memset(m_buffer + m_used, value, count);
        m_used += int(count);
    }
    void repeat(const void* pixel, size_t size, size_t count);

    // Delivers the current row, padded with zeros.
    void endRow();
    // For an end-of-picture code: the rest of the picture is filled with zeros.
    void endPicture();

    // The pipeline's result, or tvkReadError if rows are missing.
    short result() const { return m_stop ? m_stop : m_rowsLeft ? short(tvkReadError) : short(tvkOk); }

private:
    void putAcross(const unsigned char* data, size_t size);

    _ld_fileio* m_context;
    unsigned char* m_buffer;
    int m_rowBytes;
    int m_used = 0;
    int m_height;
    int m_rows, m_rowsLeft;  // of all planes
    std::vector<int> m_order;
    short m_stop = 0;
    int m_paletteKind = 0;
    int m_paletteBits = 0;
    const void* m_palette = nullptr;
};
