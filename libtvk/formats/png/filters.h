// PNG's row filters, which store differences from neighbouring pixels. Each row begins with its filter's
// number.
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

// Padding needed after a row; pngUndoFilter may read and overwrite it.
const int pngSpareBytes = 4;

// Turns size stored bytes into a row. pixelBytes: 3 or 4. above: the row before, or zeros.
void pngUndoFilter(int filter, const unsigned char* stored, const unsigned char* above, unsigned char* row,
                   int size, int pixelBytes);

// Filters a row. The pixelBytes bytes before `row` and before `above` must be 0.
void pngApplyFilter(int filter, const unsigned char* row, const unsigned char* above, unsigned char* stored,
                    int size, int pixelBytes);
// The sum of the absolute differences: the smaller, the better the row compresses.
unsigned pngFilterCost(const unsigned char* stored, int size);
