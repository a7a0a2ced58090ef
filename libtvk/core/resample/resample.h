// Separable resampling. The vertical pass gives one row of the old width, which the horizontal pass filters
// to the new width at once, so no intermediate picture is stored.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "libtvk/api/bitmap.h"

// A filter along one axis: each new position is the weighted sum of `taps` neighbouring old positions. The
// window may reach past the last old position; its weights are 0 there.
template <class Weight>
struct ResampleKernel {
    int taps;
    std::vector<int> first;       // first old position of each new one
    std::vector<Weight> weights;  // `taps` for each new position; their sum is 1, or 1 << resampleWeightBits
};

// An axis that keeps its length gets a kernel that changes nothing, whatever the filter. Fixed-point kernels
// have `taps` as a multiple of tapsStep, and empty positions fill the last group of resampleGroup. Both throw
// std::bad_alloc.
ResampleKernel<int16_t> makeFixedKernel(int from, int to, short filter, int tapsStep);
ResampleKernel<float> makeFloatKernel(int from, int to, short filter);

const int resampleGroup = 4;  // new positions that are worked out together
const int resampleWeightBits = 14;
// Values between the passes carry this many bits of fraction. 16 bits then hold twice the range of a byte,
// more than sharp filters overshoot.
const int resampleFractionBits = 6;

// The old rows that one new row is made from.
template <class Weight>
struct ResampleWindow {
    const uint8_t* const* rows;  // `taps` rows, then `ahead` rows that the next window will need as well
    int taps;
    int ahead;
    const Weight* weights;
};

// `rows` has room for twice the kernel's taps.
template <class Weight>
ResampleWindow<Weight> windowOf(const TVK_BITMAP& from, const ResampleKernel<Weight>& kernel, int y,
                                std::vector<const uint8_t*>& rows)
{
    const int taps = kernel.taps, first = kernel.first[y];
    const int next = size_t(y) + 1 < kernel.first.size() ? kernel.first[y + 1] : first;
    const int ahead = std::clamp(next - first, 0, taps);
    for (int t = 0; t < taps + ahead; ++t)
        rows[t] = tvkRow(&from, std::min(first + t, from.Height - 1));
    return {rows.data(), taps, ahead, &kernel.weights[size_t(y) * taps]};
}

// The two passes for components of 8 bits. All processors give the same pixels.
struct ResamplePasses {
    void (*columns)(const ResampleWindow<int16_t>& window, int count, int16_t* sums);
    void (*row)(const int16_t* sums, const ResampleKernel<int16_t>& kernel, int channels, uint8_t* row);
};
extern const ResamplePasses resamplePortable;
const ResamplePasses* resampleAvx2();  // null when the processor does not have it

// Produces the rows of a resized copy, in any order. Each thread passes its own number, from 0 to threads -
// 1. Only the constructor throws (std::bad_alloc).
class ByteResampler {
public:
    ByteResampler(const TVK_BITMAP& from, int width, int height, short filter, int threads,
                  const ResamplePasses& passes);
    void makeRow(int thread, int y, uint8_t* row);

private:
    struct Scratch {
        std::vector<const uint8_t*> window;
        std::vector<int16_t> sums;
        std::vector<uint8_t> row;
    };

    const TVK_BITMAP& m_from;
    const int m_width, m_channels;
    const ResamplePasses& m_passes;
    ResampleKernel<int16_t> m_rows, m_columns;
    std::vector<Scratch> m_scratch;
};

struct FloatPasses {
    void (*columns)(const ResampleWindow<float>& window, int width, int channels, float* sums);
    void (*row)(const float* sums, const ResampleKernel<float>& kernel, int channels, int most, uint8_t* row);
};

// Like ByteResampler, but slower: for components of up to 16 bits, for alpha-weighted colours, and for
// windows so long that 14-bit weights are too coarse.
class FloatResampler {
public:
    FloatResampler(const TVK_BITMAP& from, int width, int height, short filter, int threads);
    void makeRow(int thread, int y, uint8_t* row);

private:
    struct Scratch {
        std::vector<const uint8_t*> window;
        std::vector<float> sums;
    };

    const TVK_BITMAP& m_from;
    const int m_channels;
    const FloatPasses& m_passes;
    ResampleKernel<float> m_rows, m_columns;
    std::vector<Scratch> m_scratch;
};
