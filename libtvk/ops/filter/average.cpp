/*
 * Averages a square window around each pixel by summing in two stages. The window's rows are first
 * added into one sum per column, then columns lying step bytes apart are added into box sums,
 * which are divided by the window's area. The sums have 16 bits, enough up to a size of 16, where
 * the largest is 65280.
 */
#include <vector>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

TVK_FAST
void add(const uint8_t* bytes, uint16_t* sums, int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] = uint16_t(sums[i] + bytes[i]);
}

TVK_FAST
void addSums(const uint16_t* more, uint16_t* sums, int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] = uint16_t(sums[i] + more[i]);
}

TVK_FAST
void divide(const uint16_t* sums, int divisor, uint8_t* out, int count)
{
    const float factor = 1.0f / float(divisor);
    // The half makes up for a factor rounded down without rounding the result: with divisor 9,
    // both 45 and 53 give 5.
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t((float(sums[i]) + 0.5f) * factor);
}

}  // namespace

// Separable box filter: 2 n additions per byte instead of n * n.
short tvkAverage(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    if (const short stop = tvkCheckWindow(*from, size))
        return stop;
    std::vector<uint16_t> columns, box;
    return tvkWindowFilter(from, to, rect, {size}, [&](const auto* rows, int step, uint8_t* out, int count) {
        // The last window reaches size - 1 pixels past the last output byte.
        const int wide = count + (size - 1) * step;
        columns.assign(size_t(wide), 0);
        for (int i = 0; i < size; ++i)
            add(rows[i], columns.data(), wide);
        box.assign(size_t(count), 0);
        for (int i = 0; i < size; ++i)
            addSums(columns.data() + i * step, box.data(), count);
        divide(box.data(), size * size, out, count);
    });
}
