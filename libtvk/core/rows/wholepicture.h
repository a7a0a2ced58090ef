#pragma once

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/module.h"

// Scratch space for a reader that decompresses all rows at once, in its own fixed-length layout, and then
// delivers them in order. Returns `size` bytes at the end of the bitmap's memory, where no row is overwritten
// before it is converted; null if the bitmap is filled in another order. Call it before the first row.
unsigned char* tvkRoomForStoredRows(_ld_fileio* context, int64_t size);

// The buffer for codecs that decode a whole picture at once. It is the bitmap itself if the rows need no
// conversion, which saves memory and a copy. For use after InitializeReadBlock has succeeded; the destructor
// calls ExitReadBlock.
class WholePicture {
public:
    WholePicture(_ld_fileio* context, const _ld_info& info);
    ~WholePicture() { ExitReadBlock(m_context, 0, 0, nullptr); }
    WholePicture(const WholePicture&) = delete;
    WholePicture& operator=(const WholePicture&) = delete;

    unsigned char* rows() const { return m_rows; }  // null when out of memory
    size_t step() const { return m_step; }          // the stride in bytes
    size_t size() const { return m_step * size_t(m_info.Height - 1) + m_rowBytes; }

    // Delivers the first `count` rows: as many as the codec could decode.
    short deliver(int count);

private:
    _ld_fileio* m_context;
    const _ld_info& m_info;
    size_t m_rowBytes, m_step;
    unsigned char* m_rows;
    PixelBlock m_own;
};
