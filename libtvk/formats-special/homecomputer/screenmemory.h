// Screen layouts and run-length codings shared by home computer formats.
#pragma once

#include "libtvk/formats-special/shared/raster.h"

// Expands a byte into eight pixels, highest bit first: `ink` for a set bit, `paper` for a clear one.
void drawBits(uint8_t* pixels, int bits, int ink, int paper);
// The same with the ink in the high nibble of `colours` and the paper in the low one.
inline void drawBits(uint8_t* pixels, int bits, int colours)
{
    drawBits(pixels, bits, colours >> 4, colours & 15);
}

// Transposes units of `unitBytes` bytes from column-major to row-major order.
void columnsToRows(const uint8_t* columns, uint8_t* rows, int columnCount, int rowCount, int unitBytes);

// Reads a picture stored in cells of 8 x 8 pixels, each cell line by line. The data may be truncated.
short readCells(const _tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const uint8_t* cells,
                size_t size);

// What follows the escape byte of a run; all other bytes are literals.
enum class Run {
    ValueCount,
    CountValue,
    CountOr256Value,  // a count of 0 means 256
    WordCountValue,
};
// Returns `size` bytes, or fewer if the data end early.
std::vector<uint8_t> unpackRuns(ByteReader& in, size_t size, int escape, Run run);
