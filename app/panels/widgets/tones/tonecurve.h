// A curve from input levels to output levels, both from 0 (black) to 1 (white).
#pragma once

#include <QVector>

struct MyPoint {
    double x, y;
};

typedef QVector<MyPoint> ToneCurve;  // by rising x

// The natural cubic spline through the points, continued beyond them. Of points at one x the first counts.
// One point makes a constant, none the identity.
class ToneSpline {
public:
    explicit ToneSpline(const ToneCurve& curve);
    double at(double x) const;  // from 0 to 1

private:
    ToneCurve m_points;
    QVector<double> m_bends;  // the second derivative at each point
};
