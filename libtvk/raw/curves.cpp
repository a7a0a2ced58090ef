// Tone curves: the gamma function with its linear toe, and splines through measured points.
#include <cmath>
#include <vector>

#include "libtvk/raw/raw.h"

namespace {

// A line through 0 that goes over smoothly into a power function, or into a logarithm when the power is 0.
struct GammaFunction {
    double power, slope;
    // Where line and curve meet, on the encoded and on the linear side, and the shift that makes
    // their slopes agree there. All three stay 0 when there is no toe, which turns encode into the
    // bare power function.
    double encodedJoint = 0, linearJoint = 0, offset = 0;

    GammaFunction(double exponent, double toeSlope) : power(exponent), slope(toeSlope)
    {
        // A joint exists only if slope and power lie on opposite sides of 1, as 4.5 and 0.45 do.
        // Otherwise, or with slope 0, there is no toe.
        if (slope == 0 || (slope - 1) * (power - 1) > 0)
            return;
        // Bisection for the joint. A slope below 1 swaps the ends, so `low` may be the greater
        // number. For slope 4.5 and power 0.45 it settles near 0.081, which gives a linear joint
        // of 0.018 and an offset of 0.099.
        double low = slope >= 1 ? 0 : 1, high = 1 - low;
        for (int step = 0; step < 48; ++step) {
            encodedJoint = (low + high) / 2;
            (liesBeyondJoint(encodedJoint) ? high : low) = encodedJoint;
        }
        linearJoint = encodedJoint / slope;
        if (power != 0)
            offset = encodedJoint * (1 / power - 1);
    }

    // Equality holds where line and curve have the same value and the same slope.
    bool liesBeyondJoint(double encoded) const
    {
        if (power != 0)
            return (pow(encoded / slope, -power) - 1) / power - 1 / encoded > -1;
        return encoded / exp(1 - 1 / encoded) < slope;
    }

    // The integral of encode from 0 to 1: the triangle under the toe plus the part under the
    // curve. Power 1 without a toe gives 0.5.
    double area() const
    {
        const double x = linearJoint, toe = slope * x * x / 2;
        if (power != 0)
            return toe - offset * (1 - x) + (1 - pow(x, 1 + power)) * (1 + offset) / (1 + power);
        return toe + 1 - encodedJoint - x - encodedJoint * x * (log(x) - 1);
    }

    double encode(double linear) const
    {
        if (linear < linearJoint)
            return linear * slope;
        return power != 0 ? pow(linear, power) * (1 + offset) - offset : log(linear) * encodedJoint + 1;
    }

    // The inverse of encode. It switches at the encoded side of the same joint, so the two agree
    // there.
    double decode(double encoded) const
    {
        if (encoded < encodedJoint)
            return encoded / slope;
        return power != 0 ? pow((encoded + offset) / (1 + offset), 1 / power)
                          : exp((encoded - 1) / encodedJoint);
    }
};

// Second derivatives of the natural spline through the points. The system is tridiagonal.
std::vector<float> secondDerivatives(const std::vector<float>& x, const std::vector<float>& y)
{
    const int count = int(x.size());
    const auto gap = [&](int i) { return x[i + 1] - x[i]; };
    const auto slope = [&](int i) { return (y[i + 1] - y[i]) / gap(i); };
    std::vector<float> diagonal(count), right(count), result(count);
    for (int i = 1; i < count - 1; ++i) {
        diagonal[i] = 2 * (gap(i - 1) + gap(i));
        right[i] = 6 * (slope(i) - slope(i - 1));
        // Eliminates the entry left of the diagonal. The first inner point has none, because the
        // second derivative at the end point is 0.
        if (i > 1) {
            const float factor = gap(i - 1) / diagonal[i - 1];
            diagonal[i] -= factor * gap(i - 1);
            right[i] -= factor * right[i - 1];
        }
    }
    // Substitutes backwards from the last inner point. Both ends keep their 0, and with only two
    // points no loop runs, which leaves a straight line.
    for (int i = count - 2; i >= 1; --i)
        result[i] = (right[i] - gap(i) * result[i + 1]) / diagonal[i];
    return result;
}

}  // namespace

void RAW::gamma_curve(double power, double slope, Gamma mode, int range)
{
    const GammaFunction function(power, slope);
    if (mode == Gamma::Parameters) {
        gamma_params = {power, slope, 1 / function.area() - 1};
        return;
    }
    // Entries from `range` on keep this value, so levels beyond the range come out as white.
    std::fill(std::begin(curve), std::end(curve), 0xFFFF);
    for (int i = 0; i < std::min(range, 0x10000); ++i) {
        const double share = double(i) / range;
        const double value = mode == Gamma::FromLinear ? function.encode(share) : function.decode(share);
        // The factor is 65536, so 0.5 becomes 32768, and 1 has to be cut to 65535 to fit the
        // entry.
        curve[i] = value > 0 ? uint16_t(std::min(0x10000 * value, 65535.0)) : 0;
    }
}

void RAW::cubic_spline(const int* x, const int* y, int count)
{
    std::vector<float> xs(count), ys(count);
    for (int i = 0; i < count; ++i) {
        // Two equal positions would make a gap of 0, by which the spline divides.
        require(i == 0 || x[i] > x[i - 1], "A correction curve of the sensor is damaged");
        xs[i] = float(x[i] / 65535.0);
        ys[i] = float(y[i] / 65535.0);
    }
    const std::vector<float> bend = secondDerivatives(xs, ys);
    // Levels before the first and after the last point stay 0.
    std::fill(std::begin(curve), std::end(curve), 0);
    for (int j = 0; j + 1 < count; ++j) {
        const float gap = xs[j + 1] - xs[j];
        // The slope of the curve at the left point: that of the straight line, corrected for the
        // bend at both ends.
        const float slope = (ys[j + 1] - ys[j]) / gap - (2 * gap * bend[j] + bend[j + 1] * gap) / 6;
        // Points may lie outside the table, so the interval is cut to it. Neighbouring intervals
        // both write their common point.
        for (int i = std::max(x[j], 0); i <= std::min(x[j + 1], 0xFFFF); ++i) {
            const float v = float(i / 65535.0) - xs[j];
            const float value =
                ys[j] + slope * v + bend[j] / 2 * v * v + (bend[j + 1] - bend[j]) / (6 * gap) * v * v * v;
            curve[i] = value >= 1 ? 0xFFFF : value > 0 ? uint16_t(value * 65535.0 + 0.5) : 0;
        }
    }
}
