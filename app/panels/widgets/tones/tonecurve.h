// A curve from input levels to output levels, both from 0 (black) to 1 (white).
#pragma once

#include <QVector>

struct MyPoint {
    double x, y;
};

typedef QVector<MyPoint> ToneCurve;  // sorted by x

// The natural cubic spline through the points, extrapolated beyond them. Of points with equal x only the
// first is used. One point gives a constant, no points the identity.
class ToneSpline {
public:
    explicit ToneSpline(const ToneCurve& curve);
    double at(double x) const;  // from 0 to 1

private:
    ToneCurve m_points;
    QVector<double> m_bends;  // the second derivative at each point
};
