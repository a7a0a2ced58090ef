// The calibration that a Phase One back writes into each file: defects, flat fields, and curves that match
// the four quadrants of the sensor.
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "libtvk/raw/raw.h"

namespace {

const char* const damaged = "The calibration of the sensor is damaged";

enum Record {
    Defects = 0x400,
    FloatFlatField = 0x401,
    RedBlueFlatField = 0x40B,
    FlatField = 0x410,
    RowGains = 0x412,
    SecondFlatField = 0x416,
    RightHalfPolynomial = 0x419,
    Polynomial = 0x41A,
    QuadrantFactors = 0x41E,
    QuadrantLevels = 0x41F,
    QuadrantGains = 0x431,
};

// NaN gives 0.
uint16_t toLevel(float value)
{
    return value >= 65535 ? 0xFFFF : value > 0 ? uint16_t(value) : 0;
}

// The pattern is counted from the corner of the visible picture, while row and col count from the
// corner of the whole sensor.
int colourAt(const RAW& raw, int row, int col)
{
    return raw.pattern_color(row - raw.top_margin, col - raw.left_margin);
}

std::vector<float> readFloats(RAW& raw, size_t count)
{
    RAW::require(count <= raw.input->left() / 4, damaged);
    std::vector<float> values(count);
    for (float& value : values)
        value = RAW::int_to_float(raw.get4());
    return values;
}

// ---- Defects ----

// The four diagonal neighbours, then the four straight and the four diagonal ones at a distance of 2.
std::array<int, 12> neighbours(const RAW& raw, int row, int col)
{
    static const int steps[12][2] = {{-1, -1}, {-1, 1}, {1, -1},  {1, 1},  {-2, 0}, {0, -2},
                                     {0, 2},   {2, 0},  {-2, -2}, {-2, 2}, {2, -2}, {2, 2}};
    std::array<int, 12> levels;
    for (int i = 0; i < 12; ++i)
        levels[i] = raw.raw(row + steps[i][0], col + steps[i][1]);
    return levels;
}

// A green cell takes the first eight neighbours, four of them diagonal and adjacent. For red and
// blue those four have another colour, so the last eight serve, all two steps away. Starting the
// sum at 4 rounds the mean: a sum of 804 gives 101, one of 803 gives 100.
void repairCell(RAW& raw, int row, int col)
{
    const std::array<int, 12> around = neighbours(raw, row, col);
    const int* const alike = &around[colourAt(raw, row, col) == 1 ? 0 : 4];
    raw.raw_row(row)[col] = uint16_t(std::accumulate(alike, alike + 8, 4) >> 3);
}

// Leaves out the cells above and below, which share the bad column. Green averages its diagonal
// neighbours without the one farthest from their mean: with 100, 100, 104 and 200 the 200 goes and
// the result is 101. Other colours weigh six cells two columns away, with weights that add up to
// 1.
void repairColumn(RAW& raw, int col)
{
    for (int row = 0; row < raw.raw_height; ++row) {
        const std::array<int, 12> around = neighbours(raw, row, col);
        double level;
        if (colourAt(raw, row, col) == 1) {
            const int sum = around[0] + around[1] + around[2] + around[3];
            const int outlier = *std::max_element(&around[0], &around[4], [&](int one, int other) {
                return abs(4 * one - sum) < abs(4 * other - sum);
            });
            level = (sum - outlier) / 3.0;
        } else {
            level = (around[8] + around[9] + around[10] + around[11]) * 0.0732233 +
                    (around[5] + around[6]) * 0.3535534;
        }
        raw.raw_row(row)[col] = clip16(int(level + 0.5));
    }
}

void repairDefects(RAW& raw, uint32_t length)
{
    enum { BadCell = 129, BadColumn = 131, OtherBadColumn = 137 };
    // An entry has 8 bytes: column, row, kind and two unused ones. Repairs are made at once, so a
    // later one may draw on cells repaired earlier.
    for (; length >= 8; length -= 8) {
        const int col = raw.get2(), row = raw.get2(), kind = raw.get2();
        raw.skip(2);
        raw.poll();
        // The row is checked for single cells only, since a bad column doesn't use it.
        if (col >= raw.raw_width)
            continue;
        if (kind == BadCell && row < raw.raw_height)
            repairCell(raw, row, col);
        else if (kind == BadColumn || kind == OtherBadColumn)
            repairColumn(raw, col);
    }
}

// ---- Curves ----

struct Area {
    int top, left, bottom, right;
};

// 0 and 1 are the upper ones.
Area quadrant(const RAW& raw, int index)
{
    const int row = raw.ph1.split_row, col = raw.ph1.split_column;
    // A split may lie on the edge, which leaves an empty area, but not beyond it, as applyCurve()
    // indexes cells with these bounds.
    RAW::require(row >= 0 && row <= raw.raw_height && col >= 0 && col <= raw.raw_width, damaged);
    // Bit 0 of the index means right and bit 1 lower, so 2 is the lower left quadrant.
    return {index & 2 ? row : 0, index & 1 ? col : 0, index & 2 ? raw.raw_height : row,
            index & 1 ? raw.raw_width : col};
}

// Needs raw.curve to be filled first. The corrections share that one table, so each curve must be
// applied before the next one is filled in.
void applyCurve(RAW& raw, const Area& area)
{
    raw.share_rows(area.top, area.bottom, [&](int row) {
        uint16_t* const cells = raw.raw_row(row);
        for (int col = area.left; col < area.right; ++col)
            cells[col] = raw.curve[cells[col]];
    });
}

template <class Function>
void fillCurve(RAW& raw, const Function& function)
{
    for (int level = 0; level <= 0xFFFF; ++level)
        raw.curve[level] = toLevel(function(float(level)));
}

void applyRightHalfPolynomial(RAW& raw)
{
    raw.skip(4);
    const std::vector<float> p = readFloats(raw, 8);
    // With value_210 equal to p[7], and p[1], p[3] and p[5] zero, the slope is 1 and the curve
    // changes nothing.
    const float slope = p[3] + ((raw.ph1.value_210 - p[7]) * p[6] + 1);
    fillCurve(raw, [&](float x) { return (p[5] * x + slope) * x + p[1]; });
    applyCurve(raw, {0, quadrant(raw, 1).left, raw.raw_height, raw.raw_width});
}

void applyPolynomial(RAW& raw)
{
    const std::vector<float> p = readFloats(raw, 4);
    // The trailing x makes the polynomial a deviation, so coefficients of zero leave the levels
    // alone.
    fillCurve(raw, [&](float x) { return ((p[3] * x + p[2]) * x + p[1]) * x + p[0] + x; });
    applyCurve(raw, {0, 0, raw.raw_height, raw.raw_width});
}

void applyQuadrantFactors(RAW& raw)
{
    const std::vector<float> words = readFloats(raw, 19);
    // Of the 19 words only these four are used, in the order of quadrant(). Each is a deviation
    // from 1: 0.01 multiplies by 1.01.
    const int places[4] = {4, 10, 14, 18};
    for (int index = 0; index < 4; ++index) {
        fillCurve(raw, [factor = 1 + words[places[index]]](float x) { return factor * x; });
        applyCurve(raw, quadrant(raw, index));
    }
}

std::vector<int> readLevels(RAW& raw, size_t count)
{
    std::vector<int> levels(count);
    for (int& level : levels)
        level = raw.get4() & 0xFFFF;
    return levels;
}

// The spline leaves black and white where they are.
void applySpline(RAW& raw, int quadrantIndex, std::vector<int> from, std::vector<int> to)
{
    // The vectors come by value because applyQuadrantGains() uses the same levels for all four
    // quadrants, and the added end points mustn't pile up in them.
    for (std::vector<int>* const knots : {&from, &to}) {
        knots->insert(knots->begin(), 0);
        knots->push_back(0xFFFF);
    }
    raw.cubic_spline(from.data(), to.data(), int(from.size()));
    applyCurve(raw, quadrant(raw, quadrantIndex));
}

// Each quadrant has measured the same 16 light levels, and is mapped to the mean of all four.
void matchQuadrantLevels(RAW& raw)
{
    std::vector<int> measured[4], mean(16);
    for (std::vector<int>& levels : measured)
        levels = readLevels(raw, mean.size());
    for (size_t i = 0; i < mean.size(); ++i)
        mean[i] = (measured[0][i] + measured[1][i] + measured[2][i] + measured[3][i] + 2) >> 2;
    for (int index = 0; index < 4; ++index) {
        // A last level of 0 would divide by zero below, so such a quadrant stays as it is.
        std::vector<int> from = measured[index], to = mean;
        if (from.back() == 0)
            continue;
        // Where the mean saturates when this quadrant does. For a weak quadrant that lies beyond white.
        const int64_t top = int64_t(to.back()) * 0xFFFF / from.back();
        // A quadrant that ends at 50000 with a mean of 48000 gets a knot at 62913 that maps to
        // itself. With the two exchanged the result is 68265, beyond white, and no knot is added.
        // The first test keeps the added knot above the last one.
        if (top > from.back() && top < 0xFFFF) {
            from.push_back(int(top));
            to.push_back(int(top));
        }
        applySpline(raw, index, from, to);
    }
}

// Gains at seven levels, in 1/10000.
void applyQuadrantGains(RAW& raw)
{
    // One set of levels serves all quadrants; then come seven gains for each. A level of 20000
    // with a gain of 10100 becomes 20200. The product needs 64 bits, as 65535 * 65535 doesn't fit
    // an int.
    const std::vector<int> from = readLevels(raw, 7);
    for (int index = 0; index < 4; ++index) {
        std::vector<int> to = readLevels(raw, from.size());
        for (size_t i = 0; i < to.size(); ++i)
            to[i] = int(int64_t(from[i]) * to[i] / 10000);
        applySpline(raw, index, from, to);
    }
}

// ---- A gain that grows with the row, by bands of columns and by level ----

class RowGainTable {
public:
    explicit RowGainTable(RAW& raw)
    {
        // Of the nine counts, sizes[1] gives the knots in a band, sizes[3] the bands, and sizes[2]
        // * sizes[4] the number of 4-byte values to pass over. The mask keeps each below 32768, so
        // the products can't wrap.
        size_t sizes[9];
        for (size_t& size : sizes)
            size = raw.get4() & 0x7FFF;
        raw.skip(2);
        m_knots = int(sizes[1]);
        bands = int(sizes[3]);
        RAW::require(m_knots > 0 && bands > 0, damaged);
        m_gains = readFloats(raw, sizes[1] * sizes[3]);
        raw.skip(int64_t(4 * sizes[2] * sizes[4]));
        // One level for each gain, at the same index.
        m_levels.resize(m_gains.size());
        raw.read_shorts(m_levels.data(), m_levels.size());
    }

    // The last band extends to the edge.
    float gain(int band, float level) const
    {
        const int first = m_knots * std::min(band, bands - 1), last = first + m_knots - 1;
        int above = first;
        while (above <= last && level >= m_levels[above])
            ++above;
        if (above == first || above > last)
            return m_gains[std::min(above, last)];
        // The loop stopped with the level at or above the lower knot and below the upper one, so
        // the divisor is positive even if the table is unsorted. Between 100 and 300, level 150
        // gives the lower gain a share of 0.75.
        const float share = (m_levels[above] - level) / float(m_levels[above] - m_levels[above - 1]);
        return m_gains[above - 1] * share + m_gains[above] * (1 - share);
    }

    int bands;

private:
    int m_knots;
    std::vector<float> m_gains;
    std::vector<uint16_t> m_levels;
};

void applyRowGains(RAW& raw)
{
    const RowGainTable table(raw);
    raw.share_rows(0, raw.raw_height, [&](int row) {
        uint16_t* const cells = raw.raw_row(row);
        for (int col = 0; col < raw.raw_width; ++col) {
            // With 4 bands and 8000 columns, column 3000 lies at 1.5, halfway between bands 1 and
            // 2. Levels are looked up at half scale and the result is doubled: a cell of 1000 in
            // row 1000 with a gain of 0.01 becomes (10 + 500) * 2 = 1020. Row 0 doesn't change.
            const float place = float(col) * table.bands / raw.raw_width, half = cells[col] * 0.5f;
            const int band = int(place);
            const float share = place - band;
            const float gain = table.gain(band, half) * (1 - share) + table.gain(band + 1, half) * share;
            cells[col] = toLevel((gain * row + half) * 2);
        }
    });
}

// ---- Gains at the nodes of a grid ----

struct Grid {
    int left, top, width, height, cellWidth, cellHeight;
};

// Scales one row, interpolating between the gains at its nodes. A colour of -1 means all colours.
void applyGains(RAW& raw, const Grid& grid, int row, const std::vector<float>& gains, int colour)
{
    uint16_t* const cells = raw.raw_row(row);
    // The last node ends the scaled part: a width of 64 with cells of 16 has 4 nodes but 3 spans,
    // so 48 columns are scaled.
    const int end = std::min(raw.raw_width, grid.left + grid.width - grid.cellWidth);
    for (int node = 1, col = grid.left; node < int(gains.size()) && col < end; ++node) {
        float gain = gains[node - 1];
        const float step = (gains[node] - gain) / grid.cellWidth;
        // The gain advances at cells of other colours too, as it depends on the column.
        for (const int next = std::min(col + grid.cellWidth, end); col < next; ++col, gain += step)
            if (colour < 0 || colourAt(raw, row, col) == colour)
                cells[col] = toLevel(cells[col] * gain);
    }
}

void phase_one_flat_field(RAW& raw, bool isFloat, const std::vector<int>& colours)
{
    uint16_t head[8];
    raw.read_shorts(head, std::size(head));
    const Grid grid = {head[0], head[1], head[2], head[3], head[4], head[5]};
    // The cell sizes are divisors below, so a zero must be caught here.
    if (!grid.width || !grid.height || !grid.cellWidth || !grid.cellHeight)
        return;
    const size_t nodes = size_t(grid.width + grid.cellWidth - 1) / grid.cellWidth;
    const int nodeRows = (grid.height + grid.cellHeight - 1) / grid.cellHeight;
    RAW::require(nodes * nodeRows * colours.size() * (isFloat ? 4 : 2) <= raw.input->left(), damaged);

    std::vector<std::vector<float>> gains(colours.size(), std::vector<float>(nodes)), steps = gains;
    const int end = std::min(raw.raw_height, grid.top + grid.height - grid.cellHeight);
    // A node row holds one gain per plane for each node. The first only sets the gains and scales
    // nothing. Each later one gives the steps by which the gains move, row by row, until they have
    // reached its values, from which the next span starts.
    for (int nodeRow = 0, row = grid.top; nodeRow < nodeRows; ++nodeRow) {
        for (size_t node = 0; node < nodes; ++node) {
            for (size_t plane = 0; plane < colours.size(); ++plane) {
                // In the 16-bit form 32768 means 1, so 49152 scales by 1.5.
                const float gain = isFloat ? RAW::int_to_float(raw.get4()) : raw.get2() / 32768.f;
                if (nodeRow == 0)
                    gains[plane][node] = gain;
                steps[plane][node] = (gain - gains[plane][node]) / grid.cellHeight;
            }
        }
        for (; row < std::min(grid.top + nodeRow * grid.cellHeight, end); ++row) {
            for (size_t plane = 0; plane < colours.size(); ++plane) {
                applyGains(raw, grid, row, gains[plane], colours[plane]);
                for (size_t node = 0; node < nodes; ++node)
                    gains[plane][node] += steps[plane][node];
            }
            raw.poll();
        }
    }
}

// Applies the records in file order. A file may offer the same correction in several forms.
class Corrector {
public:
    explicit Corrector(RAW& raw) : m_raw(raw) {}

    // The input is at the record's data.
    void take(uint32_t tag, uint32_t length)
    {
        const int allColours = -1, red = 0, blue = 2;
        switch (tag) {
            case Defects:
                return repairDefects(m_raw, length);
            case FloatFlatField:
            case FlatField:
            case SecondFlatField:
                return phase_one_flat_field(m_raw, tag == FloatFlatField, {allColours});
            case RedBlueFlatField:
                return phase_one_flat_field(m_raw, false, {red, blue});
            case RowGains:
                return considerRowGains();
            case RightHalfPolynomial:
                return applyRightHalfPolynomial(m_raw);
            case Polynomial:
                return applyPolynomial(m_raw);
            case QuadrantFactors:
                if (!std::exchange(m_hasFactors, true))
                    applyQuadrantFactors(m_raw);
                return;
            case QuadrantLevels:
                if (!std::exchange(m_hasCurves, true))
                    matchQuadrantLevels(m_raw);
                return;
            case QuadrantGains:
                // Stands in for both other forms: once it has been applied, later factors and
                // levels are ignored. It is itself passed over if factors came first, but not if
                // levels did.
                if (!std::exchange(m_hasFactors, true)) {
                    m_hasCurves = true;
                    applyQuadrantGains(m_raw);
                }
        }
    }

    // Must follow the last take(), when the nearest table is known. A place of 0 means that no
    // record offered one.
    void finish()
    {
        if (m_rowGains == 0)
            return;
        m_raw.seek(m_rowGains);
        applyRowGains(m_raw);
    }

private:
    // Picks the table that was measured closest to the conditions of the shot.
    void considerRowGains()
    {
        // Only the place is kept, for finish() to read the table from its start. The compared
        // value lies behind the nine counts, in the two bytes that RowGainTable skips. On a tie
        // the earlier record stays.
        const int64_t place = m_raw.tell();
        m_raw.skip(36);
        const int64_t distance = std::abs(int64_t(m_raw.get2()) - m_raw.ph1.value_21a);
        if (distance < m_nearest) {
            m_nearest = distance;
            m_rowGains = place;
        }
    }

    RAW& m_raw;
    bool m_hasFactors = false, m_hasCurves = false;
    int64_t m_nearest = INT32_MAX, m_rowGains = 0;
};

}  // namespace

void RAW::phase_one_correct()
{
    if (half_resolution || maker_data_length == 0)
        return;
    const int entryBytes = 12;
    seek(maker_data_offset);
    byte_order = get2();
    skip(6);
    seek(maker_data_offset + get4());
    const uint32_t entries = get4();
    require(entries <= maker_data_length / entryBytes, damaged);
    const int64_t directory = tell() + 4;
    Corrector corrector(*this);
    for (int64_t entry = 0; entry < entries; ++entry) {
        // Sought anew each time, because take() leaves the input somewhere in the record's data.
        // The offsets in the entries count from the start of the maker data.
        seek(directory + entry * entryBytes);
        const uint32_t tag = get4(), length = get4();
        seek(maker_data_offset + get4());
        poll();
        corrector.take(tag, length);
    }
    corrector.finish();
    poll();
}
