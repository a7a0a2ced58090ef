#pragma once

#include "libtvk/core/module.h"

// Reads the rows of one channel. A document stores its channels one after another, but each row of the
// picture needs all of them, so every channel has its own reader.
class PsdRows {
public:
    PsdRows(_tvk_iostream_* stream, int64_t place, int rowBytes)
        : m_stream(stream), m_place(place), m_rowBytes(size_t(rowBytes))
    {
    }
    // For PackBits-coded rows, with the stored size of each.
    PsdRows(_tvk_iostream_* stream, int64_t place, int rowBytes, std::vector<uint32_t> sizes)
        : PsdRows(stream, place, rowBytes)
    {
        m_sizes = std::move(sizes);
    }

    // Before the first is read.
    void skip(int rows);
    // False when a part of the row is missing.
    bool read(unsigned char* row);

private:
    ByteReader next(size_t size);

    _tvk_iostream_* m_stream;
    int64_t m_place;  // file offset of the next row
    size_t m_rowBytes;
    std::vector<uint32_t> m_sizes;
    size_t m_row = 0;
    std::vector<uint8_t> m_piece;  // read buffer; the next rows begin at m_at
    size_t m_at = 0;
    bool m_ended = false;  // the end of the file has been reached
};
