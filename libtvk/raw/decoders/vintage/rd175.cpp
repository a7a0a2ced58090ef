// Minolta's RD175, which has three sensors of 768 cells a row: two for green, and one for red and blue.
#include "libtvk/raw/raw.h"

namespace {

const int storedRows = 1481, storedColumns = 768, columns = 1534, rows = 986;

// Writes alternately to the row and its neighbour; every other pair of cells is interpolated.
void putGreenRow(RAW& raw, int row, const uint8_t* bytes)
{
    for (int col = 0; col < columns; ++col) {
        const uint8_t* const at = bytes + col / 2;
        const int level = col == 1             ? 2 * at[1]
                          : col == columns - 1 ? 2 * at[-1]
                          : (col + 1) & 2      ? at[-1] + at[1]
                                               : 2 * at[0];
        raw.raw_row(row ^ (col & 1))[col] = uint16_t(level);
    }
}

}  // namespace

// The rows come in 18 runs of 82, each of which takes every twelfth row; the last five stand alone.
void RAW::minolta_rd175_load_raw()
{
    require(raw_width == columns && raw_height == rows);
    maximum = 510;
    for (int stored = 0; stored < storedRows; ++stored) {
        uint8_t bytes[storedColumns];
        read_bytes(bytes, sizeof bytes);
        poll();
        const int run = stored / 82;
        int row = stored % 82 * 12 + (run < 12 ? run | 1 : (run - 12) * 2);
        if (stored == 1477 || stored == 1479)
            continue;
        if (stored >= 1476)
            row = stored == 1476 ? rows - 2 : rows - 1;
        if ((run < 12 && run & 1) || stored == 1478)
            putGreenRow(*this, row, bytes);
        else
            for (int col = row & 1; col < columns; col += 2)
                raw_row(row)[col] = uint16_t(2 * bytes[col / 2]);
    }
}
