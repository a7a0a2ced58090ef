// PNG stores each row as differences from its neighbours. A filter's number stands before the row.
#pragma once

enum PngFilter {
    PngFilterNone,
    PngFilterSub,
    PngFilterUp,
    PngFilterAverage,
    PngFilterPaeth,
    PngFilterCount,
    PngFilterBest = PngFilterCount,  // whichever suits each row
};

// Bytes that must be there, and may change, behind a row of pixels.
const int pngSpareBytes = 4;

// Turns size stored bytes into a row. pixelBytes: 3 or 4. above: the row before, or zeros.
void pngUndoFilter(int filter, const unsigned char* stored, const unsigned char* above, unsigned char* row,
                   int size, int pixelBytes);

// The stored form of a row. The pixelBytes bytes before row and above are 0.
void pngApplyFilter(int filter, const unsigned char* row, const unsigned char* above, unsigned char* stored,
                    int size, int pixelBytes);
// The sum of the differences: the less, the better a row packs.
unsigned pngFilterCost(const unsigned char* stored, int size);
