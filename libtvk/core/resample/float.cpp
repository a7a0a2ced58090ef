/*
 * Averages pictures in floating point, for 8-bit and wider components, with or without alpha. The
 * column pass blends source rows into a line of float sums, and the row pass blends those, rounds
 * and limits them to the component's range. With alpha, the column pass multiplies colours by it
 * and the row pass divides them again, so the two must come from the same FloatPasses pair.
 * FloatResampler picks that pair by component size and alpha position, and holds buffers per
 * thread for makeRow().
 */
#include <algorithm>
#include <cstring>

#include "libtvk/core/fast.h"
#include "libtvk/core/resample/resample.h"

// The compiler's portable vector types.
typedef float FourFloats __attribute__((vector_size(16)));
typedef int32_t FourInts __attribute__((vector_size(16)));
typedef float EightFloats __attribute__((vector_size(32)));
typedef int32_t EightInts __attribute__((vector_size(32)));

namespace {

// A small weight added to alpha: enough to keep the colours of fully transparent areas, and too small to show
// anywhere else.
const float trace = 1.f / 1024;

// Plain sums, of `count` components.
template <class Component>
TVK_FAST void addComponents(const ResampleWindow<float>& window, int count, float* sums)
{
    const int block = 1024;  // sums that fit into the L1 cache
    for (int start = 0; start < count; start += block) {
        const int end = std::min(start + block, count);
        // Cleared block by block, so that the sums are already in the cache when the rows are
        // added.
        std::fill(sums + start, sums + end, 0.f);
        for (int t = 0; t < window.taps; ++t) {
            const Component* const row = reinterpret_cast<const Component*>(window.rows[t]);
            const float weight = window.weights[t];
            for (int i = start; i < end; ++i)
                sums[i] += weight * row[i];
        }
    }
}

// Sums of colours times alpha, and of alpha.
template <class Component, int alpha>
void addPixels(const ResampleWindow<float>& window, int from, int to, float* sums)
{
    for (int x = from; x < to; ++x) {
        float sum[4] = {};
        for (int t = 0; t < window.taps; ++t) {
            const Component* const pixel =
                reinterpret_cast<const Component*>(window.rows[t]) + 4 * ptrdiff_t(x);
            // Colours count by their opacity. With weights of 0.5, a transparent pixel of colour
            // 200 and an opaque one of 100 (alpha 255) give 12750.15 here; filterRow() divides by
            // 127.501 and gets 100, not 150.
            const float weight = window.weights[t], share = weight * (pixel[alpha] + trace);
            for (int c = 0; c < 4; ++c)
                sum[c] += (c == alpha ? weight : share) * pixel[c];
        }
        std::copy(sum, sum + 4, sums + 4 * ptrdiff_t(x));
    }
}

// The same for bytes.
template <int alpha>
TVK_FAST void addBytePixels(const ResampleWindow<float>& window, int count, float* sums)
{
    if (count < 8)
        return addPixels<uint8_t, alpha>(window, 0, count, sums);
    for (int x = 0; x < count; x += 8) {
        // The last eight pixels may overlap the block before and are then computed twice, with
        // equal results. Fewer than eight pixels in all went to addPixels() above.
        x = std::min(x, count - 8);
        for (int t = 0; t < window.ahead; ++t)
            __builtin_prefetch(window.rows[window.taps + t] + 4 * ptrdiff_t(x));
        EightFloats sum[4] = {};
        for (int t = 0; t < window.taps; ++t) {
            EightInts pixels;
            memcpy(&pixels, window.rows[t] + 4 * ptrdiff_t(x), sizeof pixels);
            EightFloats channels[4];
            // Takes byte `c` of eight pixels at once, which relies on little-endian integers. The
            // mask also removes sign bits that the shift drags in.
            for (int c = 0; c < 4; ++c)
                channels[c] = __builtin_convertvector(pixels >> 8 * c & 255, EightFloats);
            const EightFloats share = window.weights[t] * (channels[alpha] + trace);
            // Adding an empty vector spreads the single weight over eight lanes, so that both
            // branches have the same type.
            for (int c = 0; c < 4; ++c)
                sum[c] += (c == alpha ? window.weights[t] + EightFloats{} : share) * channels[c];
        }
        // Turns four vectors of one channel each back into interleaved pixels, the layout
        // filterRow() reads.
        for (int i = 0; i < 8; ++i)
            for (int c = 0; c < 4; ++c)
                sums[4 * ptrdiff_t(x + i) + c] = sum[c][i];
    }
}

template <class Component, int alpha>
void filterColumns(const ResampleWindow<float>& window, int width, int channels, float* sums)
{
    // A negative `alpha` means there is none, and components are summed alike for whatever number
    // of channels. The other two branches assume four channels.
    if constexpr (alpha < 0)
        addComponents<Component>(window, width * channels, sums);
    else if constexpr (sizeof(Component) == 1)
        addBytePixels<alpha>(window, width, sums);
    else
        addPixels<Component, alpha>(window, 0, width, sums);
}

template <class Component, int alpha>
void filterRow(const float* sums, const ResampleKernel<float>& kernel, int channels, int most, uint8_t* row)
{
    Component* to = reinterpret_cast<Component*>(row);
    const FourFloats limit = FourFloats{} + float(most);
    const float* weights = kernel.weights.data();
    for (const int first : kernel.first) {
        const float* pixel = sums + ptrdiff_t(first) * channels;
        FourFloats sum = {};
        for (int t = 0; t < kernel.taps; ++t, pixel += channels) {
            FourFloats values;
            // Loads four floats whatever the number of channels. With fewer, the extra lanes hold
            // parts of the next pixels and are dropped when storing.
            memcpy(&values, pixel, sizeof values);
            sum += weights[t] * values;
        }
        weights += kernel.taps;
        if constexpr (alpha >= 0) {
            // Set aside first, because the division covers all four lanes. As the weights sum to
            // 1, `opacity + trace` is exactly the total share the colours were multiplied by, and
            // a fully transparent area gets its colours back.
            const float opacity = sum[alpha];
            sum /= opacity + trace;
            sum[alpha] = opacity;
        }
        // NaN, where colours without alpha cancel out, becomes 0 too.
        sum = sum > 0 ? sum : 0;
        // Limiting comes before the conversion, which cuts off the fraction: 99.6 becomes 100.1
        // and then 100, while 300 with a limit of 255 becomes 255.5 and then 255.
        const FourInts values = __builtin_convertvector((sum < limit ? sum : limit) + 0.5f, FourInts);
        for (int c = 0; c < channels; ++c)
            *to++ = Component(values[c]);
    }
}

template <class Component, int alpha>
const FloatPasses passes = {filterColumns<Component, alpha>, filterRow<Component, alpha>};

template <class Component>
const FloatPasses& passesFor(int type)
{
    // The number is the index of alpha within a pixel: last, first, or -1 for none.
    if (type & (tvkTypeRgba | tvkTypeBgra))
        return passes<Component, 3>;
    return type & (tvkTypeAbgr | tvkTypeArgb) ? passes<Component, 0> : passes<Component, -1>;
}

}  // namespace

FloatResampler::FloatResampler(const TVK_BITMAP& source, int newWidth, int newHeight, short filter,
                               int threads)
    : m_from(source),
      m_channels(source.BytePerPixel / (source.BitsPerComponent > 8 ? 2 : 1)),
      m_passes(source.BitsPerComponent > 8 ? passesFor<uint16_t>(source.Type)
                                           : passesFor<uint8_t>(source.Type)),
      m_rows(makeFloatKernel(source.Width, newWidth, filter)),
      m_columns(makeFloatKernel(source.Height, newHeight, filter)),
      m_scratch(threads)
{
    for (Scratch& own : m_scratch) {
        // The first half is for the rows being blended, the second for rows to prefetch.
        own.window.resize(size_t(m_columns.taps) * 2);
        // Sums are read four at a time.
        own.sums.resize((size_t(source.Width) + m_rows.taps) * m_channels + 3);
    }
}

void FloatResampler::makeRow(int thread, int y, uint8_t* row)
{
    Scratch& own = m_scratch[thread];
    const ResampleWindow<float> window = windowOf(m_from, m_columns, y, own.window);
    m_passes.columns(window, m_from.Width, m_channels, own.sums.data());
    // Components of fewer than 8 bits are limited to 255 like bytes, 16 bits to 65535. The kernel
    // has no padding positions, so the pass can write straight into the target row.
    m_passes.row(own.sums.data(), m_rows, m_channels, (1 << std::max<int>(m_from.BitsPerComponent, 8)) - 1,
                 row);
}
