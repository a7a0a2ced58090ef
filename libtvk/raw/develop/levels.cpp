// Black, white and the white balance: afterwards every channel runs from 0 to 65535.
#include <cmath>
#include <mutex>
#include <vector>

#include "libtvk/core/fast.h"
#include "libtvk/raw/raw.h"

namespace {

// A row is a sequence of values: the cells of the mosaic, or the four channels of each pixel. In every
// pattern their colours repeat every `period` values, so the loops over a row need no colour look-ups.
const int period = 48;

template <class Value>
using Lanes = std::array<Value, period>;

class ValueRows {
public:
    explicit ValueRows(RAW& raw) : perPixel(raw.mosaic ? 1 : 4), length(raw.width * perPixel), m_raw(raw) {}

    uint16_t* values(int row) const
    {
        return m_raw.mosaic ? m_raw.mosaic_row(row) : m_raw.image_row(row)->data();
    }
    int colour(int row, int index) const { return m_raw.mosaic ? m_raw.fcol(row, index) : index & 3; }
    // Expands a per-colour table to one entry per lane, starting at index `first` of the row.
    template <class Value, class Stored>
    Lanes<Value> lanes(const Stored* ofColour, int row, int first = 0) const
    {
        Lanes<Value> result;
        for (int i = 0; i < period; ++i)
            result[i] = Value(ofColour[colour(row, first + i)]);
        return result;
    }
    Lanes<uint16_t> blacks(int row, int first = 0) const
    {
        return lanes<uint16_t>(m_raw.channel_black, row, first);
    }

    const int perPixel, length;

private:
    RAW& m_raw;
};

// Calls step(index, lane) for a row, in loops that the compiler can turn into vectors.
template <class Step>
inline __attribute__((always_inline)) void eachLane(int count, const Step& step)
{
    int start = 0;
    for (; start + period <= count; start += period)
#pragma GCC unroll 1
        for (int lane = 0; lane < period; ++lane)
            step(start + lane, lane);
    for (int lane = 0; start + lane < count; ++lane)
        step(start + lane, lane);
}

inline uint16_t aboveBlack(uint16_t value, uint16_t black)
{
    return uint16_t(std::max(value, black) - black);
}

TVK_FAST uint16_t largestAboveBlack(const uint16_t* values, int count, const Lanes<uint16_t> blacks)
{
    Lanes<uint16_t> largest = {};
    eachLane(count, [&](int i, int lane) {
        largest[lane] = std::max(largest[lane], aboveBlack(values[i], blacks[lane]));
    });
    return *std::max_element(largest.begin(), largest.end());
}

TVK_FAST void scaleValues(uint16_t* values, int count, const Lanes<uint16_t> blacks,
                          const Lanes<float> factors)
{
    eachLane(count, [&](int i, int lane) {
        values[i] = clip16(int(aboveBlack(values[i], blacks[lane]) * factors[lane]));
    });
}

// ---- Black ----

int patternSize(const RAW& raw)
{
    return int(raw.channel_black[4] * raw.channel_black[5]);
}

// A pattern of up to 2 x 2 values on a mosaic of four colours is just a level for each colour.
bool foldBlackPattern(RAW& raw)
{
    const uint32_t rows = raw.channel_black[4], columns = raw.channel_black[5];
    int colours = 0;
    for (int i = 0; i < 4; ++i)
        colours |= 1 << raw.pattern_color(i / 2, i % 2);
    if (!raw.mosaic || raw.cfa_pattern != (raw.cfa_pattern & 0xFF) * 0x01010101 || colours != 15 ||
        rows > 2 || columns > 2)
        return false;
    for (int i = 0; i < 4; ++i)
        raw.channel_black[raw.pattern_color(i / 2, i % 2)] +=
            raw.channel_black[6 + i / 2 % rows * columns + i % 2 % columns];
    return true;
}

void subtractBlackPattern(RAW& raw)
{
    const ValueRows rows(raw);
    const int patternRows = int(raw.channel_black[4]), patternColumns = int(raw.channel_black[5]);
    raw.share_rows(0, raw.height, [&](int row) {
        const uint32_t* const levels = raw.channel_black + 6 + row % patternRows * patternColumns;
        uint16_t* value = rows.values(row);
        for (int col = 0, place = 0; col < raw.width;
             ++col, place = place + 1 < patternColumns ? place + 1 : 0)
            for (int c = 0; c < rows.perPixel; ++c, ++value)
                *value = uint16_t(*value - std::min<uint32_t>(*value, levels[place]));
    });
}

// ---- White balance ----

struct ColourSums {
    double values[4] = {}, counts[4] = {};
};

const int blockSide = 8;

TVK_FAST void keepLargest(uint16_t* __restrict largest, const uint16_t* __restrict values, int count)
{
    for (int i = 0; i < count; ++i)
        largest[i] = std::max(largest[i], values[i]);
}

TVK_FAST Lanes<uint32_t> sumChosen(const uint16_t* values, const uint16_t* chosen, int count,
                                   const Lanes<uint16_t> blacks)
{
    Lanes<uint32_t> sums = {};
    eachLane(count, [&](int i, int lane) { sums[lane] += aboveBlack(values[i], blacks[lane]) & chosen[i]; });
    return sums;
}

// Sums one row of blocks. Blocks with a nearly clipped value are skipped: they do not show the colour of the
// light.
ColourSums sumBlocks(const ValueRows& rows, int top, int bottom, int first, int count, int64_t limit)
{
    std::vector<uint16_t> chosen(count);
    for (int row = top; row < bottom; ++row)
        keepLargest(chosen.data(), rows.values(row) + first, count);
    for (auto block = chosen.begin(); block < chosen.end();) {
        const auto end = block + std::min<ptrdiff_t>(blockSide * rows.perPixel, chosen.end() - block);
        std::fill(block, end, *std::max_element(block, end) > limit ? 0 : 0xFFFF);
        block = end;
    }
    const Lanes<uint32_t> counts = sumChosen(chosen.data(), chosen.data(), count, {});

    ColourSums sums;
    for (int row = top; row < bottom; ++row) {
        const Lanes<uint32_t> values =
            sumChosen(rows.values(row) + first, chosen.data(), count, rows.blacks(row, first));
        for (int lane = 0; lane < period; ++lane) {
            const int colour = rows.colour(row, first + lane);
            sums.values[colour] += values[lane];
            sums.counts[colour] += counts[lane] / 0xFFFF;
        }
    }
    return sums;
}

// Grey-world white balance.
void balanceAutomatically(RAW& raw)
{
    const ValueRows rows(raw);
    const int left = raw.balance_box[0], right = std::min(left + raw.balance_box[2], raw.width);
    const int top = raw.balance_box[1], bottom = std::min(top + raw.balance_box[3], raw.height);
    if (left >= right)
        return;
    ColourSums total;
    std::mutex guard;
    raw.share_work((bottom - top + blockSide - 1) / blockSide, [&](int band) {
        const int row = top + band * blockSide;
        const ColourSums sums = sumBlocks(rows, row, std::min(row + blockSide, bottom), left * rows.perPixel,
                                          (right - left) * rows.perPixel, int64_t(raw.maximum) - 25);
        const std::lock_guard<std::mutex> lock(guard);
        for (int c = 0; c < 4; ++c) {
            total.values[c] += sums.values[c];
            total.counts[c] += sums.counts[c];
        }
    });
    for (int c = 0; c < 4; ++c)
        if (total.values[c] != 0)
            raw.scale_mul[c] = float(total.counts[c] / total.values[c]);
}

// Uses the camera's white sample if there is one, otherwise its multipliers.
void balanceAsTheCamera(RAW& raw)
{
    ColourSums sums;
    for (int row = 0; row < 8; ++row) {
        for (int col = 0; col < 8; ++col) {
            const int colour = raw.pattern_color(row, col);
            sums.values[colour] +=
                aboveBlack(raw.white_sample[row][col], uint16_t(raw.channel_black[colour]));
            ++sums.counts[colour];
        }
    }
    if (std::count(sums.values, sums.values + 4, 0.0) == 0) {
        for (int c = 0; c < 4; ++c)
            raw.scale_mul[c] = float(sums.counts[c] / sums.values[c]);
    } else if (raw.camera_mul[0] != 0 && raw.camera_mul[2] != 0) {
        std::copy_n(raw.camera_mul, 4, raw.scale_mul);
    }
}

void chooseBalance(RAW& raw)
{
    const bool cameraWantsAutomatic = raw.camera_mul[0] == -1;
    float* const factors = raw.scale_mul;
    if (raw.user_balance[0] != 0)
        std::copy_n(raw.user_balance, 4, factors);
    if (raw.auto_balance || (raw.camera_balance && cameraWantsAutomatic))
        balanceAutomatically(raw);
    if (raw.camera_balance && !cameraWantsAutomatic)
        balanceAsTheCamera(raw);

    for (int c = 0; c < 4; ++c)
        if (!(factors[c] > 0))
            factors[c] = c == 3 && raw.colors < 4 ? factors[1] : 1;
    factors[0] *= raw.red_scaling;
    factors[2] *= raw.blue_scaling;
    // Channels that the picture lacks must not decide which is the weakest or the strongest.
    if (raw.colors == 1)
        std::fill_n(factors, 4, 1);
    else if (raw.colors == 3 && (raw.mosaic ? raw.cfa_pattern == RAW::xtransPattern : !raw.average_greens))
        factors[3] = factors[1];
}

}  // namespace

// Afterwards channel_black holds the whole level of each colour and no pattern, and black the lowest of them.
void RAW::merge_black()
{
    const uint32_t most = 0xFFFF;
    require(black <= most && *std::max_element(channel_black, channel_black + 4) <= most,
            "The black level is damaged");
    if (const int size = patternSize(*this)) {
        uint32_t* const pattern = channel_black + 6;
        const uint32_t least = *std::min_element(pattern, pattern + size);
        const uint32_t greatest = *std::max_element(pattern, pattern + size);
        require(greatest <= most, "The black level is damaged");
        black += least;
        std::for_each(pattern, pattern + size, [&](uint32_t& level) { level -= least; });
        if (greatest > least && !foldBlackPattern(*this))
            subtractBlackPattern(*this);
    }
    channel_black[4] = channel_black[5] = 0;
    for (int c = 0; c < 4; ++c)
        channel_black[c] = std::min(channel_black[c] + black, most);
    black = *std::min_element(channel_black, channel_black + 4);
}

// Many files give only the maximum of their bit depth. If the sensor saturates below that, highlights would
// be tinted.
void RAW::adjust_maximum()
{
    require(maximum > black, "The white level is damaged");
    const ValueRows rows(*this);
    std::vector<uint16_t> largestOfRow(height);
    share_rows(0, height, [&](int row) {
        largestOfRow[row] = largestAboveBlack(rows.values(row), rows.length, rows.blacks(row));
    });
    const uint32_t largest = *std::max_element(largestOfRow.begin(), largestOfRow.end()),
                   range = maximum - black;
    if (largest < range && largest > 0.75 * range)
        maximum = black + largest;
}

void RAW::scale_colors()
{
    chooseBalance(*this);
    if (noise_threshold != 0)
        wavelet_denoise();
    maximum -= black;

    // Either the weakest channel reaches white and the others clip, or the strongest does and none clips.
    const auto [weakest, strongest] = std::minmax({scale_mul[0], scale_mul[1], scale_mul[2], scale_mul[3]});
    float factors[4];
    for (int c = 0; c < 4; ++c) {
        scale_mul[c] /= highlight_mode ? strongest : weakest;
        require(scale_mul[c] > 0 && std::isfinite(scale_mul[c]), "The white balance is damaged");
        factors[c] = float(std::min(scale_mul[c] * 65535.0 / maximum, 32767.0));  // products fit an int
    }
    const ValueRows rows(*this);
    share_rows(0, height, [&](int row) {
        scaleValues(rows.values(row), rows.length, rows.blacks(row), rows.lanes<float>(factors, row));
    });
}
