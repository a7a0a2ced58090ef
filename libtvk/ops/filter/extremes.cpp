// Maximum and minimum filters, in two separable passes: down the columns, then along the row.
#include <algorithm>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

TVK_FAST
void keepLarger(const uint8_t* bytes, uint8_t* __restrict kept, int count)
{
    for (int i = 0; i < count; ++i)
        kept[i] = std::max(kept[i], bytes[i]);
}

TVK_FAST
void keepSmaller(const uint8_t* bytes, uint8_t* __restrict kept, int count)
{
    for (int i = 0; i < count; ++i)
        kept[i] = std::min(kept[i], bytes[i]);
}

// Splitting the square window into a column pass and a row pass takes 2 * (size - 1) calls of keep
// instead of size * size - 1: for size 5, 8 rather than 24.
short extreme(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size,
              void (*keep)(const uint8_t*, uint8_t*, int))
{
    if (const short stop = tvkCheckWindow(*from, size))
        return stop;
    std::vector<uint8_t> columns;
    const auto filter = [&](const uint8_t* const rows[], int step, uint8_t* out, int count) {
        // The last output pixel still needs the column results of the size - 1 pixels after it.
        const int wide = count + (size - 1) * step;
        // Starting from the first row spares a neutral start value, which would differ between
        // maximum and minimum.
        columns.assign(rows[0], rows[0] + wide);
        for (int i = 1; i < size; ++i)
            keep(rows[i], columns.data(), wide);
        std::copy_n(columns.data(), count, out);
        // The results gather in out, so columns keeps the pure column extremes that later shifts
        // still have to read.
        for (int i = 1; i < size; ++i)
            keep(columns.data() + i * step, out, count);
    };
    return tvkWindowFilter(from, to, rect, {size, FilterWindow::IsByte}, filter);
}

}  // namespace

short tvkMaximum(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    return extreme(from, to, rect, size, keepLarger);
}

short tvkMinimum(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    return extreme(from, to, rect, size, keepSmaller);
}
