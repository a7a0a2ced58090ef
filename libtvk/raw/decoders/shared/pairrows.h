// Difference-coded rows, as used by Nikon, Pentax and others. A cell is predicted from the cell of its colour
// two columns to the left; the first two of a row from those two rows above.
#pragma once

#include <cstdint>

class HuffmanTable;
struct RAW;

class PairRows {
public:
    uint16_t start[2][2] = {};  // predictors for the first two cells of even and odd rows

    // Calls store(col, value) for the columns in their order.
    template <class NextDifference, class Store>
    void decode(int row, int columns, const NextDifference& next, const Store& store)
    {
        uint16_t* const first = start[row & 1];
        for (int col = 0; col < 2 && col < columns; ++col)
            store(col, first[col] = uint16_t(first[col] + next()));
        uint16_t even = first[0], odd = first[1];
        int col = 2;
        for (; col + 1 < columns; col += 2) {
            store(col, even = uint16_t(even + next()));
            store(col + 1, odd = uint16_t(odd + next()));
        }
        if (col < columns)
            store(col, uint16_t(even + next()));
    }
};

// Decodes the whole mosaic from the input's position, with initial predictors of 0.
void decodePairRows(RAW& raw, const HuffmanTable& table);
