#pragma once

#include <cstdint>

// Premultiplied alpha. Without it, mixing pixels lets the colour of transparent ones bleed into their
// neighbours. Both functions work on four-byte pixels; `alpha` is the index of the alpha byte.
void tvkPremultiply(uint8_t* pixels, int alpha, int count);
// Fully transparent pixels get the colour `hidden`.
void tvkUnpremultiply(uint8_t* pixels, int alpha, int count, const uint8_t hidden[4]);
