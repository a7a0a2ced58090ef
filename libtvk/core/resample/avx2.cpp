// The two passes with 256-bit vectors: 12 megapixels go to half their size in a third of the time.
#include "libtvk/core/resample/resample.h"

#if defined(__x86_64__)
#    include <immintrin.h>

#    include <algorithm>
#    include <cstring>

// Lets a single function use AVX2 even when the build targets plain x86-64. A function marked so
// must not run before resampleAvx2() has found the CPU able to execute it.
#    define AVX2 __attribute__((target("avx2")))

namespace {

// The column pass keeps resampleFractionBits of fraction in its 16-bit sums; the row pass shifts
// these out together with its own weight bits. Both shifts must match the portable passes, because
// narrow pictures combine the portable column pass with the row pass here.
const int columnShift = resampleWeightBits - resampleFractionBits;
const int rowShift = resampleWeightBits + resampleFractionBits;

AVX2 inline __m256i load(const void* from)
{
    return _mm256_loadu_si256(static_cast<const __m256i*>(from));
}

AVX2 inline __m128i loadHalf(const void* from)
{
    return _mm_loadu_si128(static_cast<const __m128i*>(from));
}

AVX2 inline void store(void* to, __m256i value)
{
    _mm256_storeu_si256(static_cast<__m256i*>(to), value);
}

// Two neighbouring weights, in every 32 bits.
AVX2 inline __m256i weightPair(const int16_t* weights)
{
    // memcpy makes no demands on alignment. The first weight lands in the low 16 bits and the
    // second in the high ones, the order in which addRows() interleaves its two rows.
    int pair;
    memcpy(&pair, weights, sizeof pair);
    return _mm256_set1_epi32(pair);
}

// 32 bytes of two rows, times their weights, onto 32 sums.
AVX2 inline void addRows(const uint8_t* one, const uint8_t* other, __m256i weights, __m256i sums[4])
{
    const __m256i zero = _mm256_setzero_si256(), a = load(one), b = load(other);
    // Unpacking works within each 128-bit half, so the sums come out of order: sums[0] gets
    // components 0-3 and 16-19, sums[1] 4-7 and 20-23, sums[2] 8-11 and 24-27, sums[3] 12-15 and
    // 28-31. storeSums() relies on this.
    const __m256i low = _mm256_unpacklo_epi8(a, b), high = _mm256_unpackhi_epi8(a, b);
    const __m256i pairs[4] = {_mm256_unpacklo_epi8(low, zero), _mm256_unpackhi_epi8(low, zero),
                              _mm256_unpacklo_epi8(high, zero), _mm256_unpackhi_epi8(high, zero)};
    for (int i = 0; i < 4; ++i)
        sums[i] = _mm256_add_epi32(sums[i], _mm256_madd_epi16(pairs[i], weights));
}

AVX2 inline void storeSums(const __m256i sums[4], int16_t* to)
{
    __m256i shifted[4];
    for (int i = 0; i < 4; ++i)
        shifted[i] = _mm256_srai_epi32(sums[i], columnShift);
    // Packing joins within halves again: `a` holds 0-7 and 16-23, `b` 8-15 and 24-31. Picking both
    // lower halves (0x20), then both upper ones (0x31), restores 0-15 and 16-31.
    const __m256i a = _mm256_packs_epi32(shifted[0], shifted[1]);
    const __m256i b = _mm256_packs_epi32(shifted[2], shifted[3]);
    store(to, _mm256_permute2x128_si256(a, b, 0x20));
    store(to + 16, _mm256_permute2x128_si256(a, b, 0x31));
}

AVX2 void filterColumns(const ResampleWindow<int16_t>& window, int count, int16_t* sums)
{
    const int block = 64;
    if (count < block)
        return resamplePortable.columns(window, count, sums);

    const __m256i half = _mm256_set1_epi32(1 << (columnShift - 1));
    for (int x = 0; x < count; x += block) {
        // The last block moves back to end at `count`, and what it overlaps is computed again with
        // the same outcome: 100 components are done from 0 and from 36. This needs at least one
        // full block, hence the portable pass for fewer.
        x = std::min(x, count - block);
        // The rows are too far apart for the hardware prefetcher.
        for (int t = 0; t < window.ahead; ++t)
            _mm_prefetch(window.rows[window.taps + t] + x, _MM_HINT_T0);
        __m256i left[4] = {half, half, half, half}, right[4] = {half, half, half, half};
        // Rows go in pairs, so `taps` must be even; ByteResampler asks makeFixedKernel() for a
        // step of 2 here.
        for (int t = 0; t < window.taps; t += 2) {
            const uint8_t *const one = window.rows[t] + x, *const other = window.rows[t + 1] + x;
            const __m256i weights = weightPair(window.weights + t);
            addRows(one, other, weights, left);
            addRows(one + 32, other + 32, weights, right);
        }
        storeSums(left, sums + x);
        storeSums(right, sums + x + 32);
    }
}

// Four pixels at a time for each of four new ones. The lower half of a vector takes two pixels, the upper
// half the next two, each as pairs of one channel: r0 r1 g0 g1 b0 b1.
template <int channels>
AVX2 void filterRow(const int16_t* sums, const ResampleKernel<int16_t>& kernel, uint8_t* row)
{
    const __m256i pairs = _mm256_broadcastsi128_si256(
        channels == 3 ? _mm_setr_epi8(0, 1, 6, 7, 2, 3, 8, 9, 4, 5, 10, 11, -1, -1, -1, -1)
                      : _mm_setr_epi8(0, 1, 8, 9, 2, 3, 10, 11, 4, 5, 12, 13, 6, 7, 14, 15));
    const __m128i withoutGaps = _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1);
    // Puts weights 0 and 1 into each 32 bits of the lower half, 2 and 3 into those of the upper,
    // to match the pixels there.
    const __m256i lowerThenUpper = _mm256_setr_epi32(0, 0, 0, 0, 1, 1, 1, 1);
    // Lower and upper half are added in the end.
    const __m256i quarter = _mm256_set1_epi32(1 << (rowShift - 2));
    const int taps = kernel.taps;
    const int16_t* weights = kernel.weights.data();
    const int *first = kernel.first.data(), *const end = first + kernel.first.size();
    // Four positions a round need a multiple of four entries in `kernel.first`. Positions added as
    // padding have zero weights and yield 0.
    for (; first < end; first += 4, weights += 4 * taps, row += 4 * channels) {
        const int16_t* const from[4] = {
            sums + ptrdiff_t(first[0]) * channels, sums + ptrdiff_t(first[1]) * channels,
            sums + ptrdiff_t(first[2]) * channels, sums + ptrdiff_t(first[3]) * channels};
        __m256i sum[4] = {quarter, quarter, quarter, quarter};
        for (int t = 0; t < taps; t += 4) {
            for (int i = 0; i < 4; ++i) {
                const int16_t* const four = from[i] + t * channels;
                const __m256i pixels = _mm256_inserti128_si256(_mm256_castsi128_si256(loadHalf(four)),
                                                               loadHalf(four + 2 * channels), 1);
                const __m128i fourWeights =
                    _mm_loadl_epi64(reinterpret_cast<const __m128i*>(weights + i * taps + t));
                const __m256i spread =
                    _mm256_permutevar8x32_epi32(_mm256_castsi128_si256(fourWeights), lowerThenUpper);
                const __m256i products = _mm256_madd_epi16(_mm256_shuffle_epi8(pixels, pairs), spread);
                sum[i] = _mm256_add_epi32(sum[i], products);
            }
        }
        // Adding the halves leaves new pixels 0 and 2 in `even`, 1 and 3 in `odd`. The packing
        // below interleaves them to 0, 1, 2, 3.
        const __m256i even = _mm256_add_epi32(_mm256_permute2x128_si256(sum[0], sum[2], 0x20),
                                              _mm256_permute2x128_si256(sum[0], sum[2], 0x31));
        const __m256i odd = _mm256_add_epi32(_mm256_permute2x128_si256(sum[1], sum[3], 0x20),
                                             _mm256_permute2x128_si256(sum[1], sum[3], 0x31));
        const __m256i words =
            _mm256_packs_epi32(_mm256_srai_epi32(even, rowShift), _mm256_srai_epi32(odd, rowShift));
        // Unsigned saturation brings back into 0..255 what negative weights push outside.
        __m128i bytes = _mm_packus_epi16(_mm256_castsi256_si128(words), _mm256_extracti128_si256(words, 1));
        if (channels == 3)
            bytes = _mm_shuffle_epi8(bytes, withoutGaps);
        // Stores 16 bytes even for three channels, where 12 count. The next round overwrites the
        // other four, and after the last round they fall into the spare end of the buffer.
        _mm_storeu_si128(reinterpret_cast<__m128i*>(row), bytes);
    }
}

// Eight grey pixels at a time for each of four new ones.
AVX2 void filterGreyRow(const int16_t* sums, const ResampleKernel<int16_t>& kernel, uint8_t* row)
{
    const __m128i half = _mm_set1_epi32(1 << (rowShift - 1));
    const int taps = kernel.taps;
    const int16_t* weights = kernel.weights.data();
    const int *first = kernel.first.data(), *const end = first + kernel.first.size();
    for (; first < end; first += 4, weights += 4 * taps, row += 4) {
        __m128i sum[4] = {};
        // `taps` must be a multiple of 8 here, not of 4 as above; ByteResampler arranges that for
        // one channel.
        for (int t = 0; t < taps; t += 8)
            for (int i = 0; i < 4; ++i)
                sum[i] = _mm_add_epi32(
                    sum[i], _mm_madd_epi16(loadHalf(sums + first[i] + t), loadHalf(weights + i * taps + t)));
        // Two rounds of horizontal adding turn four vectors of partial sums into one vector of the
        // four totals, in order.
        const __m128i all = _mm_hadd_epi32(_mm_hadd_epi32(sum[0], sum[1]), _mm_hadd_epi32(sum[2], sum[3]));
        const __m128i values = _mm_srai_epi32(_mm_add_epi32(all, half), rowShift);
        const __m128i words = _mm_packs_epi32(values, values);
        const int bytes = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
        memcpy(row, &bytes, sizeof bytes);
    }
}

void filterRowOf(const int16_t* sums, const ResampleKernel<int16_t>& kernel, int channels, uint8_t* row)
{
    if (channels == 1)
        filterGreyRow(sums, kernel, row);
    else if (channels == 3)
        filterRow<3>(sums, kernel, row);
    else
        filterRow<4>(sums, kernel, row);
}

const ResamplePasses passes = {filterColumns, filterRowOf};

}  // namespace

const ResamplePasses* resampleAvx2()
{
    // Asks the CPU at run time; null makes the caller take the portable passes.
    return __builtin_cpu_supports("avx2") ? &passes : nullptr;
}

#else

const ResamplePasses* resampleAvx2()
{
    return nullptr;
}

#endif
