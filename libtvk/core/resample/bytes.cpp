/*
 * Averages pictures of 8-bit components with integer weights. A column pass blends weighted source
 * rows into one line of 16-bit sums, then a row pass blends neighbours in that line into the bytes
 * of a new row. ByteResampler computes both kernels and allocates buffers for each thread up
 * front; after that, makeRow() runs the two passes for one output row. Threads may call it at the
 * same time if each passes its own index, since the buffers are chosen by it.
 */
#include <algorithm>
#include <cstring>

#include "libtvk/core/resample/resample.h"

namespace {

const int columnShift = resampleWeightBits - resampleFractionBits;
const int rowShift = resampleWeightBits + resampleFractionBits;

void filterColumns(const ResampleWindow<int16_t>& window, int count, int16_t* sums)
{
    const int most = 512;  // sums that fit into the L1 cache
    int32_t block[most];
    for (int start = 0; start < count; start += most) {
        const int size = std::min(count - start, most);
        // Starting at half of the divisor makes the shift below round to nearest instead of down.
        std::fill(block, block + size, 1 << (columnShift - 1));
        for (int t = 0; t < window.taps; t += 2) {
            const uint8_t *const one = window.rows[t] + start, *const other = window.rows[t + 1] + start;
            const int16_t weight = window.weights[t], otherWeight = window.weights[t + 1];
            for (int i = 0; i < size; ++i)
                block[i] += weight * int16_t(one[i]) + otherWeight * int16_t(other[i]);
        }
        for (int i = 0; i < size; ++i)
            sums[start + i] = int16_t(block[i] >> columnShift);
    }
}

template <int channels>
void filterRow(const int16_t* sums, const ResampleKernel<int16_t>& kernel, uint8_t* row)
{
    const int taps = kernel.taps;
    const int16_t* weights = kernel.weights.data();
    for (const int first : kernel.first) {
        const int16_t* from = sums + ptrdiff_t(first) * channels;
        int sum[channels];
        std::fill(sum, sum + channels, 1 << (rowShift - 1));
        for (int t = 0; t < taps; ++t, from += channels)
            for (int c = 0; c < channels; ++c)
                sum[c] += weights[t] * from[c];
        // Filters with negative weights overshoot at sharp edges: -3 becomes 0 and 260 becomes
        // 255.
        for (int c = 0; c < channels; ++c)
            *row++ = uint8_t(std::clamp(sum[c] >> rowShift, 0, 255));
        weights += taps;
    }
}

void filterRowOf(const int16_t* sums, const ResampleKernel<int16_t>& kernel, int channels, uint8_t* row)
{
    if (channels == 1)
        filterRow<1>(sums, kernel, row);
    else if (channels == 3)
        filterRow<3>(sums, kernel, row);
    else
        filterRow<4>(sums, kernel, row);
}

}  // namespace

const ResamplePasses resamplePortable = {filterColumns, filterRowOf};

// The kernel steps of 2, 4 and 8 are the group sizes in which the passes read weights. `m_rows`
// depends on `m_channels`, which must therefore stay declared before it.
ByteResampler::ByteResampler(const TVK_BITMAP& source, int newWidth, int newHeight, short filter, int threads,
                             const ResamplePasses& chosenPasses)
    : m_from(source),
      m_width(newWidth),
      m_channels(source.BytePerPixel),
      m_passes(chosenPasses),
      m_rows(makeFixedKernel(source.Width, newWidth, filter, m_channels == 1 ? 8 : 4)),
      m_columns(makeFixedKernel(source.Height, newHeight, filter, 2)),
      m_scratch(threads)
{
    // Vectors reach past the end of a row.
    const size_t spare = 16;
    for (Scratch& own : m_scratch) {
        own.window.resize(size_t(m_columns.taps) * 2);
        // Padded taps may read beyond the last pixel, with weight 0: at width 100 and 8 taps, a
        // window starting at 98 reads up to 105.
        own.sums.resize((size_t(source.Width) + m_rows.taps) * m_channels + spare);
        own.row.resize(m_rows.first.size() * m_channels + spare);
    }
}

void ByteResampler::makeRow(int thread, int y, uint8_t* row)
{
    Scratch& own = m_scratch[thread];
    const ResampleWindow<int16_t> window = windowOf(m_from, m_columns, y, own.window);
    m_passes.columns(window, m_from.Width * m_channels, own.sums.data());
    m_passes.row(own.sums.data(), m_rows, m_channels, own.row.data());
    // The row pass also writes padding positions and whole vectors, so it works in a buffer of its
    // own and just the real pixels reach the bitmap.
    memcpy(row, own.row.data(), size_t(m_width) * m_channels);
}
