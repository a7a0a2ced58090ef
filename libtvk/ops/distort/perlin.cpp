/*
 * Fills a table of shuffled cell numbers and a table of random gradients, then computes noise from
 * them. For a point, noise2 finds its cell, looks up the gradients at the four corners through the
 * permutation, and blends their values first across, then down. The tables must come from
 * noiseInit, and masking with 255 keeps each lookup inside them.
 */
#include "libtvk/ops/distort/perlin.h"

#include <cmath>
#include <utility>

namespace {

// A position along one axis of the lattice.
struct Step {
    explicit Step(float position)
    {
        // Truncation rounds towards zero; the shift makes it round down for positions from -4096
        // up: -0.25 becomes 4095.75, so cell 255 and offset 0.75.
        const float shifted = position + 4096;
        const float whole = std::trunc(shifted);
        cell = std::abs(whole) < 0x1p31f ? int(whole) & 255 : 0;
        offset = shifted - whole;
    }

    float blend(float near, float far) const
    {
        return near + offset * offset * (3 - 2 * offset) * (far - near);
    }

    int cell;
    float offset;
};

}  // namespace

NoiseTables noiseInit(Random random)
{
    NoiseTables tables;
    for (int i = 0; i < 256; ++i) {
        tables.permutation[i] = uint8_t(i);
        const float x = float(random.below(512) - 256), y = float(random.below(512) - 256);
        // A draw of (0, 0) would divide by zero; with at least 1 it stays a zero gradient.
        const float length = std::fmax(std::hypot(x, y), 1.0f);
        tables.gradients[i][0] = x / length;
        tables.gradients[i][1] = y / length;
    }
    for (int i = 255; i >= 0; --i)
        std::swap(tables.permutation[i], tables.permutation[random.below(256)]);
    return tables;
}

float noise2(const NoiseTables& tables, float x, float y)
{
    const Step across(x), down(y);
    const auto slope = [&](int right, int below) {
        const int column = tables.permutation[(across.cell + right) & 255];
        const float* const gradient =
            tables.gradients[tables.permutation[(column + down.cell + below) & 255]];
        return (across.offset - float(right)) * gradient[0] + (down.offset - float(below)) * gradient[1];
    };
    return 1.5f * down.blend(across.blend(slope(0, 0), slope(1, 0)), across.blend(slope(0, 1), slope(1, 1)));
}
