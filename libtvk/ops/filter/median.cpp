// Median filters. Small windows use a vectorised sorting network; large boxes use a sliding histogram. With
// an even number of values, the upper median is taken.
#include <algorithm>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

const int largestSortedBox = 9;  // for larger boxes the histogram is faster
const int lanes = 256;           // bytes sorted in parallel; their windows fit in the L1 cache

struct Place {
    int row, column;
};

// Puts the smaller of two values at `low` and the larger at `high`.
struct Comparator {
    int low, high;
};

// Batcher's merge exchange, without the comparators that cannot reach the middle.
std::vector<Comparator> medianNetwork(int count)
{
    std::vector<Comparator> all;
    for (int run = 1; run < count; run *= 2)
        for (int gap = run; gap >= 1; gap /= 2)
            for (int start = gap % run; start + gap < count; start += 2 * gap)
                for (int low = start; low < start + gap && low + gap < count; ++low)
                    if (low / (2 * run) == (low + gap) / (2 * run))
                        all.push_back({low, low + gap});

    std::vector<Comparator> needed;
    std::vector<bool> counts(size_t(count), false);
    counts[size_t(count / 2)] = true;
    for (auto step = all.rbegin(); step != all.rend(); ++step)
        if (counts[size_t(step->low)] || counts[size_t(step->high)]) {
            counts[size_t(step->low)] = counts[size_t(step->high)] = true;
            needed.push_back(*step);
        }
    std::reverse(needed.begin(), needed.end());
    return needed;
}

struct alignas(64) Lanes {
    uint8_t bytes[lanes];
};

inline void order(uint8_t* __restrict low, uint8_t* __restrict high, int count)
{
    for (int i = 0; i < count; ++i) {
        const uint8_t first = low[i], second = high[i];
        low[i] = first < second ? first : second;
        high[i] = first < second ? second : first;
    }
}

TVK_FAST
void sort(const std::vector<Comparator>& network, Lanes* values, int count)
{
    for (const Comparator step : network) {
        if (count == lanes)  // a constant length lets the compiler unroll
            order(values[step.low].bytes, values[step.high].bytes, lanes);
        else
            order(values[step.low].bytes, values[step.high].bytes, count);
    }
}

short sortedMedian(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size, bool isCross)
{
    std::vector<Place> places;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            if (!isCross || row == size / 2 || column == size / 2)
                places.push_back({row, column});
    const std::vector<Comparator> network = medianNetwork(int(places.size()));
    std::vector<Lanes> values(places.size());

    const auto filter = [&](const uint8_t* const rows[], int step, uint8_t* out, int count) {
        for (int start = 0; start < count; start += lanes) {
            const int part = std::min(count - start, lanes);
            for (size_t i = 0; i < places.size(); ++i)
                std::copy_n(rows[places[i].row] + places[i].column * step + start, part, values[i].bytes);
            sort(network, values.data(), part);
            std::copy_n(values[places.size() / 2].bytes, part, out + start);
        }
    };
    return tvkWindowFilter(from, to, rect, {size, FilterWindow::IsByte}, filter);
}

// For every step-th byte from `first` on. The median moves little from one pixel to the next, so the search
// begins at the last one.
void slideHistogram(const uint8_t* const rows[], int size, int step, int first, uint8_t* out, int count)
{
    const int rank = size * size / 2;
    int histogram[256] = {}, median = 0, below = 0;
    const auto tally = [&](int column, int change) {
        for (int row = 0; row < size; ++row) {
            const int value = rows[row][column];
            histogram[value] += change;
            below += value < median ? change : 0;
        }
    };
    for (int column = 0; column < size - 1; ++column)
        tally(first + column * step, 1);
    for (int i = first; i < count; i += step) {
        tally(i + (size - 1) * step, 1);
        while (below > rank)
            below -= histogram[--median];
        while (below + histogram[median] <= rank)
            below += histogram[median++];
        out[i] = uint8_t(median);
        tally(i, -1);
    }
}

}  // namespace

short tvkMedianBox(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    if (const short stop = tvkCheckWindow(*from, size))
        return stop;
    if (size <= largestSortedBox)
        return tvkCatch([&] { return sortedMedian(from, to, rect, size, false); });
    const auto filter = [&](const uint8_t* const rows[], int step, uint8_t* out, int count) {
        for (int first = 0; first < step; ++first)
            slideHistogram(rows, size, step, first, out, count);
    };
    return tvkWindowFilter(from, to, rect, {size, FilterWindow::IsByte}, filter);
}

short tvkMedianCross(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    if (const short stop = tvkCheckWindow(*from, size))
        return stop;
    return tvkCatch([&] { return sortedMedian(from, to, rect, size, true); });
}
