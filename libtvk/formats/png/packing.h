// Image data deflated and inflated in one call, several times as fast as row by row through libpng.
#pragma once

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/png/chunks.h"

// Inflates the filtered rows from the IDAT chunks at *position, and moves *position past the last of them.
// False unless they give exactly `size` bytes with correct checksums.
bool pngUnpackImage(_tvk_iostream_* stream, int64_t* position, unsigned char* rows, int64_t size);

// Filters and collects the rows of a picture, then compresses them.
class PngPacker {
public:
    // pixelBytes: at least 1. filter: a PngFilter, or PngFilterBest.
    PngPacker(int rowBytes, int pixelBytes, int height, int filter);

    bool ready() const { return m_stored != nullptr; }  // false when the picture is too large to buffer
    void add(const unsigned char* row);
    // The image data; null when out of memory. level: 0 to 9.
    PixelBlock pack(int level, size_t* size);

private:
    size_t m_rowBytes, m_pixelBytes;
    int m_filter;
    std::vector<unsigned char> m_row, m_above, m_trial;  // the first two begin with m_pixelBytes zeros
    PixelBlock m_stored;
    size_t m_used = 0;
};
