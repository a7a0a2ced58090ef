// Rows of differences as Nikon, Pentax and others code them. A cell follows the one of its colour two places
// to the left; the first two of a row follow those two rows above.
#pragma once

#include <cstdint>

class HuffmanTable;
struct RAW;

class PairRows {
public:
    uint16_t start[2][2] = {};  // what the first two cells follow, in even and in odd rows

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

// The whole mosaic from the input's position on, starting from 0.
void decodePairRows(RAW& raw, const HuffmanTable& table);
