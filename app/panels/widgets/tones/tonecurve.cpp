/*
 * Turns the points of a tone curve into a smooth function. The constructor drops repeated points
 * and solves for the curvature at each remaining one; at() then finds the segment around a level
 * and evaluates its cubic. Results are clamped to the range from 0 to 1.
 */
#include "app/panels/widgets/tones/tonecurve.h"

#include <algorithm>
#include <cmath>

namespace {

const double samePlace = 1e-4 / 255;

double slope(const MyPoint& from, const MyPoint& to)
{
    return (to.y - from.y) / (to.x - from.x);
}

}  // namespace

ToneSpline::ToneSpline(const ToneCurve& curve)
{
    // Two points at one x would make slope() divide by zero.
    for (int i = 0; i < curve.size(); ++i)
        if (i == 0 || std::abs(curve[i].x - curve[i - 1].x) > samePlace)
            m_points += curve[i];

    const int last = m_points.size() - 1;
    QVector<double> factors(m_points.size());
    m_bends.resize(m_points.size());
    // Forward sweep of a tridiagonal system, in which both ends keep a bend of 0. For (0, 0),
    // (0.5, 0.75), (1, 1) the share is 0.5, the pivot 2 and the middle bend -3.
    for (int i = 1; i < last; ++i) {
        const MyPoint &before = m_points[i - 1], &point = m_points[i], &after = m_points[i + 1];
        const double span = after.x - before.x, share = (point.x - before.x) / span;
        const double pivot = share * factors[i - 1] + 2;
        factors[i] = (share - 1) / pivot;
        m_bends[i] =
            (6 * (slope(point, after) - slope(before, point)) / span - share * m_bends[i - 1]) / pivot;
    }
    for (int i = last - 1; i > 0; --i)
        m_bends[i] += factors[i] * m_bends[i + 1];
}

double ToneSpline::at(double x) const
{
    if (m_points.size() < 2)
        return qBound(0.0, m_points.isEmpty() ? x : m_points[0].y, 1.0);
    // The search ends in the first or last segment for a level outside the points, which extends
    // that segment's cubic.
    int low = 0, high = m_points.size() - 1;
    while (high - low > 1) {
        const int middle = (low + high) / 2;
        (x < m_points[middle].x ? high : low) = middle;
    }
    const MyPoint &left = m_points[low], &right = m_points[high];
    const double width = right.x - left.x, a = (right.x - x) / width, b = (x - left.x) / width;
    const double bend = (a * a * a - a) * m_bends[low] + (b * b * b - b) * m_bends[high];
    const double y = a * left.y + b * right.y + bend * width * width / 6;
    return y > 0 ? std::min(y, 1.0) : 0;  // also maps NaN, from unsorted points, to 0
}
