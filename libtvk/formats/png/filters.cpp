#include "libtvk/formats/png/filters.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>

#include "libtvk/core/fast.h"

#if defined(__SSE2__)
#    include <emmintrin.h>
#endif

namespace {

// Paeth predictor: of left, above and corner, the one nearest to left + above - corner. Computed without
// absolute values, by comparing 3 * corner - left - above with the smaller and the larger of left and above.
inline int16_t nearest(int16_t left, int16_t above, int16_t corner)
{
    const int16_t low = std::min(left, above), high = std::max(left, above);
    const int16_t turn = int16_t(3 * corner - left - above);
    const int16_t orLow = high <= turn ? low : corner;
    return turn <= low ? high : orLow;
}

#if defined(__SSE2__)

// One pixel, a word for each channel.
inline __m128i loadPixel(const unsigned char* from)
{
    int bytes;
    memcpy(&bytes, from, sizeof bytes);
    return _mm_unpacklo_epi8(_mm_cvtsi32_si128(bytes), _mm_setzero_si128());
}

inline void storePixel(unsigned char* to, __m128i pixel)
{
    const int bytes = _mm_cvtsi128_si32(_mm_packus_epi16(pixel, pixel));
    memcpy(to, &bytes, sizeof bytes);
}

// Each pixel depends on the one before it; all else is kept out of that dependency chain.
template <int pixelBytes>
void undoPaeth(const unsigned char* stored, const unsigned char* above, unsigned char* row, int size)
{
    __m128i left = _mm_setzero_si128(), corner = left;
    for (int x = 0; x < size; x += pixelBytes) {
        const __m128i up = loadPixel(above + x);
        const __m128i fromCorner = _mm_add_epi8(loadPixel(stored + x), corner);
        const __m128i tripled = _mm_add_epi16(corner, _mm_add_epi16(corner, corner));
        // Plain subtractions would be reordered by the compiler, which lengthens the chain.
        const __m128i turn = _mm_subs_epi16(_mm_subs_epi16(tripled, up), left);
        const __m128i low = _mm_min_epi16(left, up), high = _mm_max_epi16(left, up);
        const __m128i toLow = _mm_andnot_si128(_mm_cmpgt_epi16(high, turn), _mm_sub_epi8(low, corner));
        const __m128i toHigh = _mm_andnot_si128(_mm_cmpgt_epi16(turn, low), _mm_sub_epi8(high, corner));
        left = _mm_add_epi8(fromCorner, _mm_or_si128(toLow, toHigh));  // if both apply, both are 0
        storePixel(row + x, left);
        corner = up;
    }
}

#else

template <int pixelBytes>
void undoPaeth(const unsigned char* stored, const unsigned char* above, unsigned char* row, int size)
{
    unsigned char left[pixelBytes] = {}, corner[pixelBytes] = {};
    for (int x = 0; x < size; x += pixelBytes)
        for (int c = 0; c < pixelBytes; ++c) {
            row[x + c] = left[c] = (unsigned char)(stored[x + c] + nearest(left[c], above[x + c], corner[c]));
            corner[c] = above[x + c];
        }
}

#endif

template <int pixelBytes>
void undoSub(const unsigned char* stored, unsigned char* row, int size)
{
    unsigned char left[pixelBytes] = {};
    for (int x = 0; x < size; x += pixelBytes)
        for (int c = 0; c < pixelBytes; ++c)
            row[x + c] = left[c] = (unsigned char)(left[c] + stored[x + c]);
}

template <int pixelBytes>
void undoAverage(const unsigned char* stored, const unsigned char* above, unsigned char* row, int size)
{
    unsigned char left[pixelBytes] = {};
    for (int x = 0; x < size; x += pixelBytes)
        for (int c = 0; c < pixelBytes; ++c)
            row[x + c] = left[c] = (unsigned char)((left[c] + above[x + c]) / 2 + stored[x + c]);
}

TVK_FAST
void undoUp(const unsigned char* __restrict stored, const unsigned char* __restrict above,
            unsigned char* __restrict row, int size)
{
    for (int x = 0; x < size; ++x)
        row[x] = (unsigned char)(above[x] + stored[x]);
}

template <int pixelBytes>
void undoFilter(int filter, const unsigned char* stored, const unsigned char* above, unsigned char* row,
                int size)
{
    switch (filter) {
        case PngFilterSub:
            return undoSub<pixelBytes>(stored, row, size);
        case PngFilterUp:
            return undoUp(stored, above, row, size);
        case PngFilterAverage:
            return undoAverage<pixelBytes>(stored, above, row, size);
        case PngFilterPaeth:
            return undoPaeth<pixelBytes>(stored, above, row, size);
        default:
            memcpy(row, stored, size_t(size));
    }
}

}  // namespace

void pngUndoFilter(int filter, const unsigned char* stored, const unsigned char* above, unsigned char* row,
                   int size, int pixelBytes)
{
    if (pixelBytes == 3)
        undoFilter<3>(filter, stored, above, row, size);
    else
        undoFilter<4>(filter, stored, above, row, size);
}

TVK_FAST
void pngApplyFilter(int filter, const unsigned char* __restrict row, const unsigned char* __restrict above,
                    unsigned char* __restrict stored, int size, int pixelBytes)
{
    const unsigned char* const left = row - pixelBytes;
    const unsigned char* const corner = above - pixelBytes;
    if (filter == PngFilterNone)
        memcpy(stored, row, size_t(size));
    else if (filter == PngFilterSub)
        for (int x = 0; x < size; ++x)
            stored[x] = (unsigned char)(row[x] - left[x]);
    else if (filter == PngFilterUp)
        for (int x = 0; x < size; ++x)
            stored[x] = (unsigned char)(row[x] - above[x]);
    else if (filter == PngFilterAverage)
        for (int x = 0; x < size; ++x)
            stored[x] = (unsigned char)(row[x] - (left[x] + above[x]) / 2);
    else if (filter == PngFilterPaeth)
        for (int x = 0; x < size; ++x)
            stored[x] = (unsigned char)(row[x] - nearest(left[x], above[x], corner[x]));
}

TVK_FAST
unsigned pngFilterCost(const unsigned char* stored, int size)
{
    unsigned sum = 0;
    for (int x = 0; x < size; ++x)
        sum += unsigned(std::abs(int((signed char)stored[x])));
    return sum;
}
