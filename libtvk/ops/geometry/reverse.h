#pragma once

#include <cstdint>

// Exchanges pixel i of one row with pixel width - 1 - i of the other, for i below count.
void swapReversed(uint8_t* one, uint8_t* other, int pixelSize, int width, int count);
