#pragma once

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/module.h"

// For a reader that unpacks all rows at once in a form of its own, equally long, and then hands them over
// from the first on: size bytes at the end of the bitmap's memory, where no row is overwritten before its
// turn. Null when the bitmap is filled in another order. Call it before the first row.
unsigned char* tvkRoomForStoredRows(_ld_fileio* context, int64_t size);

// For codecs that decode a picture at once: the place for all its rows. That is the bitmap itself when it
// takes them as they are, which saves the memory and a copy. Only for loads that InitializeReadBlock has
// accepted; its destructor closes the rows.
class WholePicture {
public:
    WholePicture(_ld_fileio* context, const _ld_info& info);
    ~WholePicture() { ExitReadBlock(m_context, 0, 0, nullptr); }
    WholePicture(const WholePicture&) = delete;
    WholePicture& operator=(const WholePicture&) = delete;

    unsigned char* rows() const { return m_rows; }  // null when out of memory
    size_t step() const { return m_step; }          // from one row to the next
    size_t size() const { return m_step * size_t(m_info.Height - 1) + m_rowBytes; }

    // Hands over the rows from the first one on, as many as the codec could decode.
    short deliver(int count);

private:
    _ld_fileio* m_context;
    const _ld_info& m_info;
    size_t m_rowBytes, m_step;
    unsigned char* m_rows;
    PixelBlock m_own;
};
