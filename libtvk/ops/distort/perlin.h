// Perlin's gradient noise in two dimensions, on a lattice that repeats after 256 cells.
#pragma once

#include "libtvk/ops/frame/random.h"

struct NoiseTables {
    uint8_t permutation[256];
    float gradients[256][2];  // of length 1
};

NoiseTables noiseInit(Random random);
// Smooth, and from about -1 to 1.
float noise2(const NoiseTables& tables, float x, float y);
