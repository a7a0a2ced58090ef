// Separable Gaussian blur: a vertical and a horizontal pass of n weights, in 16-bit fixed point.
#include <algorithm>
#include <cmath>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

const int smallestWindow = 2, largestWindow = 25;
const int fractionBits = 7;    // the sum of two values still fits into 16 bits
const int bytesAtOnce = 2048;  // their sums fit in the L1 cache

// Two symmetric taps, which share one multiplication. An unpaired tap is paired with itself at half weight.
struct Pair {
    int first, second;
    uint16_t weight;  // of each, in 65536ths
};

std::vector<Pair> pairsOf(int size)
{
    const int middle = size / 2;
    const auto weightAt = [&](int place) {
        return std::pow(255.0, -double((place - middle) * (place - middle)) / (size * size));
    };
    double sum = 0;
    for (int place = 0; place < size; ++place)
        sum += weightAt(place);

    std::vector<Pair> pairs;
    int rest = 32768;
    for (int first = 0; first < middle; ++first) {
        const int opposite = 2 * middle - first;
        const bool isAlone = opposite >= size;
        const int weight = int(std::lround(weightAt(first) / sum * (isAlone ? 32768 : 65536)));
        pairs.push_back({first, isAlone ? first : opposite, uint16_t(weight)});
        rest -= weight;
    }
    pairs.push_back({middle, middle, uint16_t(rest)});
    return pairs;
}

inline uint16_t weighted(uint16_t value, uint16_t weight)
{
    return uint16_t(uint32_t(value) * weight >> 16);
}

TVK_FAST
void addBytes(const uint8_t* first, const uint8_t* second, uint16_t weight, uint16_t* __restrict sums,
              int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] = uint16_t(sums[i] + weighted(uint16_t((first[i] + second[i]) << fractionBits), weight));
}

TVK_FAST
void addSums(const uint16_t* first, const uint16_t* second, uint16_t weight, uint16_t* __restrict sums,
             int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] = uint16_t(sums[i] + weighted(uint16_t(first[i] + second[i]), weight));
}

TVK_FAST
void dropFractions(const uint16_t* sums, uint8_t* __restrict out, int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(sums[i] >> fractionBits);
}

}  // namespace

short tvkBlurGaussian(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    if (const short stop = tvkCheckWindow(*from, size, smallestWindow, largestWindow))
        return stop;
    std::vector<Pair> pairs;
    return tvkWindowFilter(from, to, rect, {size}, [&](const auto* rows, int step, uint8_t* out, int count) {
        if (pairs.empty())
            pairs = pairsOf(size);
        // Half a level for rounding, plus compensation: each product of both passes truncates half a unit on
        // average.
        const uint16_t rounding = uint16_t((1 << (fractionBits - 1)) + pairs.size());
        uint16_t columns[bytesAtOnce + 4 * largestWindow], sums[bytesAtOnce];
        for (int start = 0; start < count; start += bytesAtOnce) {
            const int part = std::min(count - start, bytesAtOnce), wide = part + (size - 1) * step;
            std::fill_n(columns, wide, uint16_t(0));
            for (const Pair& pair : pairs)
                addBytes(rows[pair.first] + start, rows[pair.second] + start, pair.weight, columns, wide);
            std::fill_n(sums, part, rounding);
            for (const Pair& pair : pairs)
                addSums(columns + pair.first * step, columns + pair.second * step, pair.weight, sums, part);
            dropFractions(sums, out + start, part);
        }
    });
}
