/*
 * Decodes a mosaic row by row, drawing differences from one bit stream and letting PairRows carry
 * predictors between rows; values beyond the bit depth are counted, not corrected.
 */
#include "libtvk/raw/decoders/shared/pairrows.h"

#include "libtvk/raw/decoders/shared/bitstream.h"

void decodePairRows(RAW& raw, const HuffmanTable& table)
{
    BitStream bits = raw.start_bits();
    PairRows rows;
    for (int row = 0; row < raw.raw_height; ++row) {
        uint16_t* const cells = raw.raw_row(row);
        rows.decode(
            row, raw.raw_width, [&] { return bits.ljpeg_diff(table); },
            [&](int col, uint16_t value) { cells[col] = value; });
        raw.count_errors(cells, raw.raw_width, uint16_t((1 << raw.bits_per_sample) - 1));
        raw.poll(bits);
    }
}
