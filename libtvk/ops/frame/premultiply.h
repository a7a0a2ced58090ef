#pragma once

#include <cstdint>

// Mixing pixels of different transparency needs colours that are weighted by it: else the hidden colour of
// transparent ones shows at their edges. Both work on pixels of four bytes, `alpha` is the byte's place.
void tvkPremultiply(uint8_t* pixels, int alpha, int count);
// What is fully transparent takes the hidden colour.
void tvkUnpremultiply(uint8_t* pixels, int alpha, int count, const uint8_t hidden[4]);
