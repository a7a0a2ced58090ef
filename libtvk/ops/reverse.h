#pragma once

#include <cstdint>

// Exchanges pixel i of one row with pixel width - 1 - i of the other, for i below count.
void swapReversed(uint8_t* one, uint8_t* other, int pixelSize, int width, int count);

// Bits first to first + count - 1 of a row, in reverse order, to the same place of another row.
void reverseBits(const uint8_t* from, uint8_t* to, int first, int count);
