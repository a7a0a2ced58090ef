#pragma once

#include "libtvk/core/module.h"

// The rows of one channel. A document holds its channels one after another, a picture needs them side by
// side.
class PsdRows {
public:
    PsdRows(_tvk_iostream_* stream, int64_t place, int rowBytes)
        : stream_(stream), place_(place), rowBytes_(size_t(rowBytes))
    {
    }
    // Packed rows, with the size of each.
    PsdRows(_tvk_iostream_* stream, int64_t place, int rowBytes, std::vector<uint32_t> sizes)
        : PsdRows(stream, place, rowBytes)
    {
        sizes_ = std::move(sizes);
    }

    // False when a part of the row is missing.
    bool read(unsigned char* row);

private:
    ByteReader next(size_t size);

    _tvk_iostream_* stream_;
    int64_t place_;  // of the next row
    size_t rowBytes_;
    std::vector<uint32_t> sizes_;
    size_t row_ = 0;
    std::vector<uint8_t> piece_;  // of the file, with the next rows from at_ on
    size_t at_ = 0;
    bool ended_ = false;  // the file has
};
