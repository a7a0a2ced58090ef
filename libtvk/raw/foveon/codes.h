// The difference coding of newer X3F files, used for both the sensor data and the calibration.
#pragma once

#include "libtvk/raw/decoders/shared/bitstream.h"
#include "libtvk/raw/decoders/shared/pairrows.h"

// Reads the code table at the input's position.
HuffmanTable foveon_huff(RAW& raw);

// From the input's position on. Calls store(row, col, value).
template <class Store>
void decodeFoveonPlane(RAW& raw, const HuffmanTable& table, int rows, int columns, const Store& store)
{
    BitStream bits = raw.start_bits();
    PairRows pairs = {{{512, 512}, {512, 512}}};
    for (int row = 0; row < rows; ++row) {
        pairs.decode(
            row, columns, [&] { return bits.ljpeg_diff(table); },
            [&](int col, uint16_t value) { store(row, col, value); });
        raw.poll(bits);
    }
}
