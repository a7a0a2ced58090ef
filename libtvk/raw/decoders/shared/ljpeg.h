// A frame of lossless JPEG, or of the DCT blocks that some DNG files hold instead.
#pragma once

#include <memory>

#include "libtvk/raw/decoders/shared/bitstream.h"

// RAW::ljpeg_start fills it; RAW::ljpeg_row then gives its lines, in their order.
struct jhead {
    static constexpr int dctProcess = 0xC1, losslessProcess = 0xC3;
    static constexpr int firstAcTable = 16;

    int process = 0;  // the low byte of the frame's marker
    int bits = 0;
    int rows = 0, columns = 0;
    int components = 0;  // including sraw_extra
    int sraw_extra = 0;  // further luma samples of Canon's small raw
    int predictor = 0;
    int restart = 0;  // interval in columns, 0 for none
    int column_pred[6] = {};
    uint16_t quant_table[64] = {};  // in zigzag order
    uint16_t dct_out[64] = {};
    std::shared_ptr<const HuffmanTable> code_tables[20];
    std::vector<uint16_t> row_buf;  // the current and the previous line, alternating
    std::optional<BitStream> stream;

    int lineSamples() const { return columns * components; }
    // No sample takes more than 32 bits.
    size_t mostBytes() const { return size_t(rows) * lineSamples() * 4; }
};

// The error message for a failed ljpeg_start.
inline constexpr const char* ljpegRefused = "The JPEG header of the sensor data is damaged";
