// Runs of one-bit pixels in a row.
#pragma once

#include <cstdint>

// The rows must not overlap.
void tvkCopyBits(const uint8_t* from, int fromX, uint8_t* to, int toX, int count);
void tvkFillBits(uint8_t* row, int x, int count, int bit);
