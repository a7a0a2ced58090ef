// Filters of a strength from 0 to 100 that make pictures softer or sharper.
#include <algorithm>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

// A byte, the sum of those beside, above and below it, and the sum of those at its corners.
struct Neighbours {
    int self, sides, corners;
};

// Three rows, from the column before the first byte on.
class Rows {
public:
    Rows(const uint8_t* const rows[], int step)
        : m_above(rows[0]), m_same(rows[1]), m_below(rows[2]), m_step(step)
    {
    }

    // Takes the index of the output byte. As the rows start one pixel early, the byte itself lies
    // at i + m_step.
    Neighbours at(int i) const
    {
        const int middle = i + m_step, right = i + 2 * m_step;
        return {m_same[middle], m_above[middle] + m_same[i] + m_same[right] + m_below[middle],
                m_above[i] + m_above[right] + m_below[i] + m_below[right]};
    }

private:
    const uint8_t *m_above, *m_same, *m_below;
    int m_step;
};

// Vectorisable division. Exact for dividends from 0 to a million and divisors up to a few thousand.
class Division {
public:
    explicit Division(int divisor) : m_factor(1.0f / float(divisor)) {}
    // The added half lifts exact multiples over the rounding error of the reciprocal. It cannot
    // reach the next whole number, since quotients below it fall short by at least 1 / divisor.
    int operator()(int number) const { return int((float(number) + 0.5f) * m_factor); }

private:
    float m_factor;
};

struct Weights {
    int self, sides, corners, divisor;
};

TVK_FAST
void average(Rows rows, uint8_t* out, int count, Weights weights)
{
    const Division divide(weights.divisor);
    for (int i = 0; i < count; ++i) {
        const Neighbours n = rows.at(i);
        // The divisor must equal the sum of the weights, with sides and corners counted four times
        // each. Then flat areas keep their value and the mean cannot exceed 255.
        out[i] =
            uint8_t(divide(weights.sides * n.sides + weights.corners * n.corners + weights.self * n.self));
    }
}

// Amplifies each byte's difference from its neighbours.
TVK_FAST
void enhance(Rows rows, uint8_t* out, int count, int strength)
{
    // k falls from 55 at strength 0 to 0 at strength 100. The weights add up to k + 9 - 8 = k + 1,
    // the divisor, so flat areas stay as they are. For a byte of 100 among neighbours of 90,
    // strength 100 gives 900 - 720 = 180, and strength 0 gives 5680 / 56 = 101.
    const int k = (5500 - 55 * strength) / 100;
    const Division divide(k + 1);
    for (int i = 0; i < count; ++i) {
        const Neighbours n = rows.at(i);
        const int value = std::max((k + 9) * n.self - n.sides - n.corners, 0);
        out[i] = uint8_t(std::min(divide(value), 255));
    }
}

TVK_FAST
void sharpen(Rows rows, uint8_t* out, int count, int strength)
{
    // The strength must stay below 100, or this divides by zero; tvkSharpen sees to that.
    const Division divide(100 - strength);
    for (int i = 0; i < count; ++i) {
        const Neighbours n = rows.at(i);
        // Subtracts the mean of the eight neighbours, weighted by strength. At strength 50, a byte
        // of 100 among neighbours of 90 gives (10000 - 4500) / 50 = 110. Negative results are cut
        // here, since the cast to a byte would wrap them.
        const int value = std::max(100 * n.self - strength * (n.sides + n.corners) / 8, 0);
        out[i] = uint8_t(std::min(divide(value), 255));
    }
}

int weightOfSelf(int strength)
{
    // Runs from 3200 at strength 0 down to 25 at strength 100. In tvkSoften the pixel's own share
    // thus falls from 3200 / 4000, or 80%, to 25 / 825, or 3%, so even strength 0 softens a
    // little.
    return (100 - strength) * 3175 / 100 + 25;
}

template <class Row>
short filter(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], FilterWindow::Alpha alpha, const Row& row)
{
    return tvkWindowFilter(from, to, rect, {3, alpha}, row);
}

// Beyond this range the formulas break down: a strength of 102 would make k in enhance -1 and its
// divisor 0.
int inRange(int strength)
{
    return std::clamp(strength, 0, 100);
}

}  // namespace

short tvkSoften(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength)
{
    const int self = weightOfSelf(inRange(strength));
    return filter(from, to, rect, FilterWindow::Counts,
                  [&](const auto* rows, int step, uint8_t* out, int count) {
                      average(Rows(rows, step), out, count, {self, 100, 100, self + 800});
                  });
}

short tvkBlur(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength)
{
    const int self = weightOfSelf(inRange(strength));
    return filter(from, to, rect, FilterWindow::Counts,
                  [&](const auto* rows, int step, uint8_t* out, int count) {
                      // Sides weigh twice as much as corners, so the divisor is self + 4 * 200 + 4
                      // * 100.
                      average(Rows(rows, step), out, count, {self, 200, 100, self + 1200});
                  });
}

short tvkEdge(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength)
{
    return filter(from, to, rect, FilterWindow::IsByte,
                  [&](const auto* rows, int step, uint8_t* out, int count) {
                      enhance(Rows(rows, step), out, count, inRange(strength));
                  });
}

short tvkSharpen(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength)
{
    const int strongest = 99;  // 100 would leave nothing but the edges
    return filter(from, to, rect, FilterWindow::Stays,
                  [&](const auto* rows, int step, uint8_t* out, int count) {
                      sharpen(Rows(rows, step), out, count, std::clamp(strength, 0, strongest));
                  });
}
