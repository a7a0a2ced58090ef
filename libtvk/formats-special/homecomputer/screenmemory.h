// How home computers lay out and pack their screens.
#pragma once

#include "libtvk/formats-special/shared/raster.h"

// Eight pixels of a byte, the first in its highest bit, in two colours.
void drawBits(uint8_t* pixels, int bits, int ink, int paper);
// The same with the ink in the high half of a byte and the paper in the low one.
inline void drawBits(uint8_t* pixels, int bits, int colours)
{
    drawBits(pixels, bits, colours >> 4, colours & 15);
}

// Units stored column after column become units stored row after row.
void columnsToRows(const uint8_t* columns, uint8_t* rows, int columnCount, int rowCount, int unitBytes);

// A picture stored in cells of 8 x 8 pixels, each line after line. The data may end early.
short readCells(const _tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const uint8_t* cells,
                size_t size);

// What follows the escape byte of a run; every other byte stands for itself.
enum class Run {
    ValueCount,
    CountValue,
    CountOr256Value,  // a count of 0 means 256
    WordCountValue,
};
// Up to so many bytes, fewer when the data end.
std::vector<uint8_t> unpackRuns(ByteReader& in, size_t size, int escape, Run run);
