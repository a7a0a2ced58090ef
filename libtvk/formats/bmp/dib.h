// Device-independent bitmaps in memory, as found in icons and metafiles or returned by plug-ins. All are
// treated as untrusted input.
#pragma once

#include "libtvk/core/module.h"

struct Dib {
    int width = 0, height = 0, bits = 0;
    bool isTopFirst = false;
    int colours = 0;
    const uint8_t* table = nullptr;  // blue, green, red and a spare byte for each colour
    const uint8_t* rows = nullptr;

    size_t rowBytes() const { return size_t(tvkPaddedBytes(width, bits, 4)); }
    // Reads the header and colour table. False when they are truncated or invalid, or the pixels are
    // compressed.
    bool readHeader(ByteReader& in);
    bool readRows(ByteReader& in);  // false when they are not all there
    bool read(ByteReader& in) { return readHeader(in) && readRows(in); }

    // Fills in the size and row layout; leaves texts and resolution unchanged.
    void describe(_ld_info* info) const;
    // Delivers the rows, after InitializeReadBlock has accepted `info`.
    short deliver(_ld_fileio* context, const _ld_info& info) const;
    // Calls describe, InitializeReadBlock and deliver.
    short load(_ld_fileio* context, _ld_info* info) const;
    // 256 colours of blue, green and red.
    std::vector<uint8_t> palette() const;
};

// Entries of the colour table, from the header's bit count and count of colours used.
uint32_t DibColorCount(int bits, uint32_t used);
