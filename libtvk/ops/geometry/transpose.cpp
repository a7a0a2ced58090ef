/*
 * Turns the rows of a picture into columns, for whole pixels or for single bits. Pixels are copied
 * in tiles: where the processor has SSSE3, blocks of four by four do the upper left part for sizes
 * of three and four bytes, and scalar code then fills in the rest. Bits go eight by eight through
 * a 64-bit integer. Source and target must not overlap, because the target is written while the
 * source is still being read.
 */
#include "libtvk/ops/geometry/transpose.h"

#include <algorithm>
#include <cstring>

#include "libtvk/core/bitmap/pixelsize.h"

#if defined(__x86_64__)
#    include <tmmintrin.h>
#endif

namespace {

// Tile size: one cache line wide, and few enough rows to stay in the cache.
const int stripBytes = 64, stripRows = 512;

// Scalar transpose of columns [left, right) and rows [top, bottom).
template <int size>
void transposePlainly(const Rows& from, const Rows& to, int left, int right, int top, int bottom)
{
    // Counted in pixels: 21 for three-byte pixels. A pixel size above 64 would give 0, and the
    // loop over x would not advance.
    const int strip = stripBytes / size;
    for (int x = left; x < right; x += strip)
        for (int y = top; y < bottom; y += stripRows)
            for (int column = x; column < std::min(x + strip, right); ++column) {
                const uint8_t* pixel = from[y] + ptrdiff_t(column) * size;
                uint8_t* target = to[column] + ptrdiff_t(y) * size;
                for (int row = y; row < std::min(y + stripRows, bottom);
                     ++row, pixel += from.step, target += size)
                    memcpy(target, pixel, size);
            }
}

#if defined(__x86_64__)

// Lets single functions use SSSE3 while the rest is built for any x86-64 processor. They may run
// only after a check of the processor.
#    define SSSE3 __attribute__((target("ssse3")))

// Four rows of four pixels.
template <int size>
SSSE3 inline void transposeFour(const uint8_t* from, ptrdiff_t fromStep, uint8_t* to, ptrdiff_t toStep)
{
    // Twelve packed bytes become four lanes of 32 bits, and an index of -1 writes a zero. The
    // second mask packs them again.
    const __m128i spread = _mm_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1);
    const __m128i withoutGaps = _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1);
    __m128i rows[4];
    for (int i = 0; i < 4; ++i) {
        rows[i] = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + i * fromStep));
        if (size == 3)
            rows[i] = _mm_shuffle_epi8(rows[i], spread);
    }
    // Interleaving first the rows and then the halves puts the first pixels of rows 0 to 3 into
    // columns[0], the second ones into columns[1], and so on.
    const __m128i upperLeft = _mm_unpacklo_epi32(rows[0], rows[1]);
    const __m128i upperRight = _mm_unpackhi_epi32(rows[0], rows[1]);
    const __m128i lowerLeft = _mm_unpacklo_epi32(rows[2], rows[3]);
    const __m128i lowerRight = _mm_unpackhi_epi32(rows[2], rows[3]);
    __m128i columns[4] = {_mm_unpacklo_epi64(upperLeft, lowerLeft), _mm_unpackhi_epi64(upperLeft, lowerLeft),
                          _mm_unpacklo_epi64(upperRight, lowerRight),
                          _mm_unpackhi_epi64(upperRight, lowerRight)};
    for (int i = 0; i < 4; ++i) {
        if (size == 3)
            columns[i] = _mm_shuffle_epi8(columns[i], withoutGaps);
        // Stores 16 bytes even for three-byte pixels. The four extra zeros land where the next
        // block down the source is written later, so y must rise.
        _mm_storeu_si128(reinterpret_cast<__m128i*>(to + i * toStep), columns[i]);
    }
}

// Columns and rows are multiples of four.
template <int size>
SSSE3 void transposeFours(const Rows& from, const Rows& to, int columns, int rows)
{
    const int strip = stripBytes / size / 4 * 4;
    for (int left = 0; left < columns; left += strip)
        for (int top = 0; top < rows; top += stripRows)
            for (int x = left; x < std::min(left + strip, columns); x += 4)
                for (int y = top; y < std::min(top + stripRows, rows); y += 4) {
                    const uint8_t* const pixels = from[y] + ptrdiff_t(x) * size;
                    // At the left edge of a strip, fetches the part of these four rows that the
                    // next strip will read.
                    for (int i = 0; i < 4 && x == left; ++i)
                        __builtin_prefetch(pixels + i * from.step + strip * size);
                    transposeFour<size>(pixels, from.step, to[x] + ptrdiff_t(y) * size, to.step);
                }
}

#endif

// Transposes an 8 x 8 bit matrix that has its first row in the highest byte.
uint64_t transposed(uint64_t bits)
{
    // Three swaps by XOR across the diagonal: single bits, then 2 x 2 blocks, then 4 x 4 blocks.
    // Row 0, column 1 is bit 62 and its partner in row 1, column 0 is bit 55, hence the shift by
    // 7.
    uint64_t swapped = (bits ^ bits >> 7) & 0x00AA00AA00AA00AA;
    bits ^= swapped ^ swapped << 7;
    swapped = (bits ^ bits >> 14) & 0x0000CCCC0000CCCC;
    bits ^= swapped ^ swapped << 14;
    swapped = (bits ^ bits >> 28) & 0x00000000F0F0F0F0;
    return bits ^ swapped ^ swapped << 28;
}

}  // namespace

void transposePixels(const Rows& from, const Rows& to, int pixelSize, int columns, int rows)
{
    tvkWithPixelSize(pixelSize, [&](auto pixel) {
        constexpr int size = pixel;
        int right = 0, bottom = 0;  // end of the part done with SIMD
#if defined(__x86_64__)
        if constexpr (size == 3 || size == 4)
            if (__builtin_cpu_supports("ssse3")) {
                // With three-byte pixels, the vectors read and write four bytes too many. Leave a margin for
                // that, which the scalar code then fills.
                const int reach = size == 3 ? 2 : 0;
                // With 9 columns, three-byte pixels give 4 and four-byte pixels give 8.
                right = std::max(columns - reach, 0) / 4 * 4;
                bottom = std::max(rows - reach, 0) / 4 * 4;
                transposeFours<size>(from, to, right, bottom);
            }
#endif
        // First the columns right of the SIMD part, then the full width below it. Without SIMD
        // both ends are 0, so the first call does nothing and the second does everything.
        transposePlainly<size>(from, to, right, columns, 0, bottom);
        transposePlainly<size>(from, to, 0, columns, bottom, rows);
    });
}

void transposeBits(const Rows& from, const Rows& to, int columns, int rows)
{
    for (int x = 0; x < columns; x += 8)
        for (int y = 0; y < rows; y += 8) {
            uint64_t bits = 0;
            // Rows past the end count as 0, which also clears the unused bits at the end of the
            // target's rows.
            for (int i = 0; i < 8; ++i)
                bits = bits << 8 | (y + i < rows ? from[y + i][x / 8] : 0);
            bits = transposed(bits);
            for (int i = 0; i < 8 && x + i < columns; ++i)
                to[x + i][y / 8] = uint8_t(bits >> (56 - 8 * i));
        }
}
