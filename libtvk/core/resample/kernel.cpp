/*
 * Works out which old positions make up each new one along a side, and with what weights.
 * makeKernel() goes through the new positions in order: Positions computes a window of weights
 * that sum to 1, Weights stores it without outer zeros, and finally all windows are laid out with
 * equal length in a ResampleKernel. Where the pattern repeats, an earlier window is reused with a
 * shifted start. The fixed-point and float kernels differ just in how a weight is stored and how
 * much padding is added.
 */
#include <algorithm>
#include <cmath>
#include <numeric>

#include "libtvk/api/geometry.h"
#include "libtvk/core/resample/resample.h"

namespace {

const double pi = 3.14159265358979323846;

// The family of Mitchell and Netravali.
double cubic(double x, double b, double c)
{
    // `x` is a distance and not negative. The second formula holds from 1 to 2; beyond that
    // weightAt() has already returned 0.
    if (x < 1)
        return ((12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + (6 - 2 * b)) / 6;
    return ((-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x + (-12 * b - 48 * c) * x + (8 * b + 24 * c)) /
           6;
}

double sinc(double x)
{
    // The limit at 0 has to be given, as the formula would divide 0 by 0. It is needed whenever a
    // new pixel is centred on an old one.
    return x == 0 ? 1 : std::sin(pi * x) / (pi * x);
}

double hermite(double x)
{
    return cubic(x, 0, 0);
}

double gaussian(double x)
{
    return std::exp(-2 * x * x);
}

double bell(double x)
{
    return x < 0.5 ? 0.75 - x * x : 0.5 * (x - 1.5) * (x - 1.5);
}

double bSpline(double x)
{
    return cubic(x, 1, 0);
}

double mitchell(double x)
{
    return cubic(x, 1. / 3, 1. / 3);
}

double lanczos3(double x)
{
    return sinc(x) * sinc(x / 3);
}

double hanning(double x)
{
    return 0.5 + 0.5 * std::cos(pi * x);
}

double keys(double x)
{
    return cubic(x, 0, 0.5);
}

double lanczos2(double x)
{
    return sinc(x) * sinc(x / 2);
}

// Weight by the distance in new pixels when reducing, in old pixels when enlarging; 0 from the radius on.
struct Shape {
    double radius;
    double (*weight)(double distance);
};

Shape shapeOf(short filter)
{
    switch (filter) {
        case tvkFilterHermite:
            return {1, hermite};
        case tvkFilterGaussian:
            return {1.25, gaussian};
        case tvkFilterBell:
            return {1.5, bell};
        case tvkFilterBSpline:
            return {2, bSpline};
        case tvkFilterMitchell:
            return {2, mitchell};
        case tvkFilterLanczos:
            return {3, lanczos3};
        case tvkFilterHanning:
            return {1, hanning};
        case tvkFilterCubic:
            return {2, keys};
        case tvkFilterLanczos2:
            return {2, lanczos2};
    }
    // Anything else, tvkFilterAverage included, has no function, and Positions then weighs by
    // covered area.
    return {0, nullptr};
}

// The weights of one output position, starting at the first input position that contributes.
class Positions {
public:
    // A side that keeps its length uses the average, whose reach is then 1: the pixel itself
    // weighs 1 and its neighbours 0, so nothing is blurred along it. The initialisers build on one
    // another, so the order of the members matters.
    Positions(int from, int to, short filter)
        : m_length(from),
          m_step(double(from) / to),
          m_scale(std::max(m_step, 1.0)),
          m_shape(shapeOf(from == to ? short(tvkFilterAverage) : filter)),
          // The part of an old pixel that a new one covers; when enlarging this is linear interpolation.
          m_reach(m_shape.weight ? m_shape.radius * m_scale : (m_scale + 1) / 2)
    {
        values.reserve(size_t(std::min(2 * m_reach + 1, double(from))));
    }

    int first = 0;
    std::vector<double> values;

    // Whether the filter window lies entirely inside the picture.
    bool isWhole(int position) const
    {
        const double centre = centreOf(position);
        return centre >= m_reach && centre + m_reach <= m_length - 1;
    }

    // Replaces `first` and `values`. For 4 to 2 with the average, the reach is 1.5 and position 0
    // has its centre at 0.5: old pixels 0, 1 and 2 weigh 1, 1 and 0, which becomes 0.5, 0.5 and 0.
    void work(int position)
    {
        const double centre = centreOf(position);
        first = std::max(int(std::ceil(centre - m_reach)), 0);
        const int last = std::min(int(std::floor(centre + m_reach)), m_length - 1);
        values.clear();
        double sum = 0;
        for (int i = first; i <= last; ++i) {
            values.push_back(weightAt(std::abs(i - centre)));
            sum += values.back();
        }
        // At the borders part of the window is cut off. Dividing by what is left keeps the sum at
        // 1, without which the edges would change in brightness.
        for (double& value : values)
            value /= sum;
    }

private:
    const int m_length;
    const double m_step, m_scale;
    const Shape m_shape;
    const double m_reach;

    // Pixels are measured at their centres: from 4 to 2, new pixel 0 lies at 0.5, midway between
    // old pixels 0 and 1.
    double centreOf(int position) const { return (position + 0.5) * m_step - 0.5; }

    double weightAt(double distance) const
    {
        if (distance >= m_reach)
            return 0;
        return m_shape.weight ? m_shape.weight(distance / m_scale) : std::min(m_reach - distance, 1.0);
    }
};

float storedWeight(double value, double&, float)
{
    return float(value);
}

// The rounding error of one weight is carried to the next, so that the sum stays exact.
int16_t storedWeight(double value, double& rest, int16_t)
{
    // Exact values of 5.4, 5.4 and 5.2 are stored as 5, 6 and 5, which sum to 16 as they should;
    // rounding each alone would give 15 and darken even areas.
    const double exact = value * (1 << resampleWeightBits) + rest;
    const double rounded = std::floor(exact + 0.5);
    rest = exact - rounded;
    return int16_t(rounded);
}

// The weights of all positions one after another, without the zeros around them.
template <class Weight>
class Weights {
public:
    void add(int position, const std::vector<double>& values)
    {
        const size_t start = m_all.size();
        double rest = 0;
        for (const double value : values) {
            const Weight weight = storedWeight(value, rest, Weight());
            if (weight == 0 && m_all.size() == start)
                ++position;
            else
                m_all.push_back(weight);
        }
        // Ends within this window, since weights that sum to 1 leave at least one that is not
        // zero. Zeros between other weights stay.
        while (m_all.back() == 0)
            m_all.pop_back();
        m_windows.push_back({position, start, int(m_all.size() - start)});
    }

    // Adds no weights: the new window points to those of the old one, so regular ratios take
    // little memory.
    void repeat(int window, int distance)
    {
        const Window old = m_windows[window];
        m_windows.push_back({old.first + distance, old.start, old.count});
    }

    ResampleKernel<Weight> kernel(int tapsStep, int group) const
    {
        int most = 1;
        for (const Window& window : m_windows)
            most = std::max(most, window.count);
        ResampleKernel<Weight> result;
        // Rounds up to whole steps: 5 weights with a step of 4 become 8 taps. The resized vectors
        // are filled with zeros, so added taps and positions contribute nothing.
        result.taps = (most + tapsStep - 1) / tapsStep * tapsStep;
        result.first.resize((m_windows.size() + group - 1) / group * group);
        result.weights.resize(result.first.size() * result.taps);
        for (size_t i = 0; i < m_windows.size(); ++i) {
            result.first[i] = m_windows[i].first;
            std::copy_n(m_all.begin() + m_windows[i].start, m_windows[i].count,
                        result.weights.begin() + i * result.taps);
        }
        return result;
    }

private:
    struct Window {
        int first;
        size_t start;
        int count;
    };

    std::vector<Weight> m_all;
    std::vector<Window> m_windows;
};

template <class Weight>
ResampleKernel<Weight> makeKernel(int from, int to, short filter, int tapsStep, int group)
{
    // The pattern of weights repeats after `period` output positions.
    const int common = std::gcd(from, to), period = to / common;
    Positions positions(from, to, filter);
    Weights<Weight> weights;
    for (int i = 0; i < to; ++i) {
        // From 6 to 4 the period is 2, and position 2 has the weights of position 0, three old
        // pixels further on. Windows cut at a border were scaled differently, so both must be
        // whole. The index fits because add() and repeat() each append one window.
        if (i >= period && positions.isWhole(i) && positions.isWhole(i - period)) {
            weights.repeat(i - period, from / common);
            continue;
        }
        positions.work(i);
        weights.add(positions.first, positions.values);
    }
    return weights.kernel(tapsStep, group);
}

}  // namespace

ResampleKernel<int16_t> makeFixedKernel(int from, int to, short filter, int tapsStep)
{
    return makeKernel<int16_t>(from, to, filter, tapsStep, resampleGroup);
}

ResampleKernel<float> makeFloatKernel(int from, int to, short filter)
{
    return makeKernel<float>(from, to, filter, 1, 1);
}
