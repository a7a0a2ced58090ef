#pragma once

#include <cstddef>
#include <cstdint>

// Rows in either order: from bottom to top the step is negative.
struct Rows {
    uint8_t* first;
    ptrdiff_t step;  // bytes from one row to the next

    uint8_t* operator[](ptrdiff_t y) const { return first + y * step; }
};

// Makes rows of columns: pixel x of row y becomes pixel y of row x.
void transposePixels(const Rows& from, const Rows& to, int pixelSize, int columns, int rows);
void transposeBits(const Rows& from, const Rows& to, int columns, int rows);
