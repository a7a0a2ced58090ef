// Phase One's digital backs: words scrambled with two keys, or difference-coded rows.
#include "libtvk/raw/decoders/shared/wordbits.h"

namespace {

const int squareRootFormat = 5, fullRangeFormat = 8;
const int plainWidth = 14;  // means an uncoded 16-bit value

// Two black levels for each row or column, one for each half of the sensor.
std::vector<uint16_t> readBlackPairs(RAW& raw, int offset, int lines)
{
    // All zeros until read, so a file without the table (offset 0) gets a correction of 0 for each
    // line.
    std::vector<uint16_t> pairs(2 * size_t(lines));
    if (offset != 0) {
        raw.seek(offset);
        raw.read_shorts(pairs.data(), pairs.size());
    }
    return pairs;
}

// Counts zero bits, at most five, up to the first 1, then lets one more bit choose within the
// pair. The bits 0 0 1 1 stop at two zeros and give widths[1][1], which is 9. A leading 1 keeps
// the width as it was, and after five zeros no closing 1 is read.
void readWidth(WordBits& bits, int& width)
{
    static const uint8_t widths[5][2] = {{8, 7}, {6, 9}, {11, 10}, {5, 12}, {plainWidth, 13}};
    int zeros = 0;
    while (zeros < 5 && bits.ph1_bithuff(1) == 0)
        ++zeros;
    if (zeros > 0)
        width = widths[zeros - 1][bits.ph1_bithuff(1)];
}

// Each group of 8 cells may change the bit widths of its two colours. Cells after the last full group are
// uncoded.
void decodeRow(RAW& raw, int (&widths)[2], uint16_t* cells)
{
    WordBits bits(raw);
    const int columns = raw.raw_width;
    int levels[2] = {}, errors = 0;
    for (int group = 0; group < columns; group += 8) {
        for (int& width : widths)
            if (group + 8 <= columns)
                readWidth(bits, width);
            else
                width = plainWidth;
        for (int col = group; col < std::min(group + 8, columns); ++col) {
            const int width = widths[col & 1];
            int& level = levels[col & 1];
            // A difference is stored with an offset: 8 bits hold 0 to 255 and mean -127 to 128.
            if (width == plainWidth)
                level = int(bits.ph1_bithuff(16));
            else
                level += int(bits.ph1_bithuff(width)) + 1 - (1 << width >> 1);
            // Counts a level below 0 or above 0xFFFF but goes on; decode() later compares the
            // total with 1% of the cells.
            errors += level >> 16 != 0;
            cells[col] = uint16_t(level);
        }
    }
    raw.data_errors += errors;
    raw.ran_out |= bits.cut();
}

}  // namespace

void RAW::phase_one_load_raw()
{
    sensor_correction = &RAW::phase_one_correct;
    uint16_t keys[2] = {};
    if (ph1.format != 0) {
        seek(ph1.key_offset);
        read_shorts(keys, 2);
    }
    // Bits set here stay in their word, the others change places with the same bits of the
    // partner. Format 0 keeps all bits and has zero keys, so its words come through unchanged.
    const uint16_t kept = ph1.format == 0 ? 0xFFFF : ph1.format == 1 ? 0x5555 : 0x1354;
    seek(data_offset);
    uint16_t* pair = raw_image;  // may span two rows
    for (int row = 0; row < raw_height; ++row) {
        read_shorts(raw_row(row), size_t(raw_width));
        for (const uint16_t* const end = raw_row(row + 1); pair + 1 < end; pair += 2) {
            const uint16_t first = pair[0] ^ keys[0], second = pair[1] ^ keys[1];
            pair[0] = (first & kept) | (second & ~kept);
            pair[1] = (second & kept) | (first & ~kept);
        }
        poll();
    }
}

// The black level is subtracted while decoding.
void RAW::phase_one_load_raw_c()
{
    require(ph1.black_level >= 0 && ph1.black_level < 0xFFFC);
    sensor_correction = &RAW::phase_one_correct;
    maximum = uint32_t(0xFFFC - ph1.black_level);
    std::vector<uint32_t> rowOffsets(raw_height);
    seek(strip_offset);
    for (uint32_t& offset : rowOffsets)
        offset = get4();
    // By their use, the pairs at column_black_offset belong to rows and are picked by the column's
    // half; those at row_black_offset are the reverse.
    const std::vector<uint16_t> rowBlack = readBlackPairs(*this, ph1.column_black_offset, raw_height);
    const std::vector<uint16_t> columnBlack = readBlackPairs(*this, ph1.row_black_offset, raw_width);
    poll();
    // Undoes a square root coding: 255 gives 16383, the full 14 bits.
    for (int i = 0; i < 256; ++i)
        curve[i] = uint16_t(i * i / 3.969 + 0.5);

    const int shift = ph1.format == fullRangeFormat ? 0 : 2;
    // Kept outside the loop: a row whose first group changes no width goes on with those of the
    // row before, so the rows must be decoded in order.
    int widths[2] = {};
    for (int row = 0; row < raw_height; ++row) {
        uint16_t* const cells = raw_row(row);
        seek(data_offset + rowOffsets[row]);
        decodeRow(*this, widths, cells);
        for (int col = 0; col < raw_width; ++col) {
            const int level =
                ph1.format == squareRootFormat && cells[col] < 256 ? curve[cells[col]] : cells[col];
            // The corrections are signed: a stored 0xFFFF adds -1.
            cells[col] = clip16(uint16_t(level << shift) - ph1.black_level +
                                int16_t(rowBlack[2 * row + (col >= ph1.split_column)]) +
                                int16_t(columnBlack[2 * col + (row >= ph1.split_row)]));
        }
        poll();
    }
}
