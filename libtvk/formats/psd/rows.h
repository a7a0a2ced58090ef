#pragma once

#include "libtvk/core/module.h"

// The rows of one channel. A document holds its channels one after another, a picture needs them side by
// side.
class PsdRows {
public:
    PsdRows(_tvk_iostream_* stream, int64_t place, int rowBytes)
        : m_stream(stream), m_place(place), m_rowBytes(size_t(rowBytes))
    {
    }
    // Packed rows, with the size of each.
    PsdRows(_tvk_iostream_* stream, int64_t place, int rowBytes, std::vector<uint32_t> sizes)
        : PsdRows(stream, place, rowBytes)
    {
        m_sizes = std::move(sizes);
    }

    // False when a part of the row is missing.
    bool read(unsigned char* row);

private:
    ByteReader next(size_t size);

    _tvk_iostream_* m_stream;
    int64_t m_place;  // of the next row
    size_t m_rowBytes;
    std::vector<uint32_t> m_sizes;
    size_t m_row = 0;
    std::vector<uint8_t> m_piece;  // of the file, with the next rows from m_at on
    size_t m_at = 0;
    bool m_ended = false;  // the file has
};
