// Tone curves through a few points, and the operations that are such a curve.
#include <cmath>
#include <vector>

#include "libtvk/ops/frame/lut.h"

namespace {

// Control points B of the uniform cubic B-spline through the values: (B[i - 1] + 4 B[i] + B[i + 1]) / 6
// equals values[i].
std::vector<double> curveSplineControlPoints(const std::vector<double>& values)
{
    // Needs at least one value, as an empty list would wrap this around. The first and last
    // control points stay equal to their values, which closes the equations in between.
    const size_t last = values.size() - 1;
    std::vector<double> control = values, factors(values.size());
    for (size_t i = 1; i < last; ++i) {
        // Forward elimination. factors[i] is both the reciprocal pivot and the next point's
        // remaining coefficient; factors[0] is 0 because point 0 is known. For the values 0, 128,
        // 255, control[1] becomes 768 / 4 = 192.
        factors[i] = 1 / (4 - factors[i - 1]);
        control[i] = (6 * values[i] - control[i - 1]) * factors[i];
    }
    // Back substitution runs from the end, as each point needs the finished one after it: 192 -
    // 255 / 4 = 128.25.
    for (size_t i = last; i-- > 1;)
        control[i] -= factors[i] * control[i + 1];
    return control;
}

// The output for each input level from the first point's up to the last one's. The input only says how many
// samples a segment gets.
std::vector<double> curveSplineSamples(const std::vector<int>& inputs, const std::vector<double>& outputs)
{
    const std::vector<double> control = curveSplineControlPoints(outputs);
    std::vector<double> samples;
    for (size_t i = 0; i + 1 < inputs.size(); ++i) {
        const double start = outputs[i], end = outputs[i + 1];
        // The segment is a Bezier curve. Its ends are the outputs themselves, so it passes through
        // the points, and these inner control points make neighbouring segments join smoothly.
        const double near = (2 * control[i] + control[i + 1]) / 3,
                     far = (control[i] + 2 * control[i + 1]) / 3;
        // Equal inputs still get one sample, which pushes the later ones up by a level.
        const int count = std::max(std::abs(inputs[i + 1] - inputs[i]), 1);
        for (int step = 0; step < count; ++step) {
            // t stops short of 1, where the next segment begins. The last point thus gets no
            // sample, and curveLut takes it from outputs.back().
            const double t = double(step) / count, u = 1 - t;
            samples.push_back(start * u * u * u + 3 * near * u * u * t + 3 * far * u * t * t +
                              end * t * t * t);
        }
    }
    return samples;
}

// Without points it changes nothing.
Lut curveLut(const int* points, int count, double rounding)
{
    if (count < 1)
        return tvkLutOf([](int level) { return level; });
    std::vector<int> inputs;
    std::vector<double> outputs;
    for (int i = 0; i < count; ++i) {
        inputs.push_back(std::clamp(points[2 * i], 0, 255));
        outputs.push_back(points[2 * i + 1]);
    }
    const std::vector<double> samples = curveSplineSamples(inputs, outputs);
    return tvkLutOf([&](int level) {
        if (level < inputs.front())
            return outputs.front();
        const size_t sample = size_t(level - inputs.front());
        return sample < samples.size() ? samples[sample] + rounding : outputs.back();
    });
}

const double toNearest = 0.5;
const double toWhole = 1e-9;  // keeps rounding errors from truncating 5.999... to 5

Lut exposureLut(int amount)
{
    // Moves the middle point at right angles to the diagonal: amount 40 gives (108, 148).
    const int points[] = {0, 0, int(128 - amount / 2.0), int(128 + amount / 2.0), 255, 255};
    return curveLut(points, 3, toNearest);
}

Lut crossProcessingLut(int amount)
{
    // Bends the quarter points in opposite directions around a fixed centre: amount 60 gives (73,
    // 53) and (180, 200), an S. Amounts from -5 to 5 bend nothing.
    const int bend = amount / 6;
    const int points[] = {0, 0, 63 + bend, 63 - bend, 127, 127, 190 - bend, 190 + bend, 255, 255};
    return curveLut(points, 5, toNearest);
}

}  // namespace

void computeLut(const int* points, int count, unsigned char table[256])
{
    // Fractions are dropped here, where computeCurveLut rounds: 127.6 becomes 127 instead of 128.
    tvkStoreLut(curveLut(points, count, toWhole), table, true);
}

void computeCurveLut(const int* points, int count, unsigned char table[256], int fresh)
{
    tvkStoreLut(curveLut(points, count, toNearest), table, fresh);
}

void computeCurveLutAll(const int* points, int count, unsigned char tables[768], int fresh)
{
    for (int channel = 0; channel < 3; ++channel)
        computeCurveLut(points, count, tables + 256 * channel, fresh);
}

void tvkGetExposureLut(int amount, unsigned char tables[768], int fresh)
{
    tvkStoreLut(exposureLut(amount), tables, fresh);
    // The second and third tables become copies of the first as stored, whatever they held.
    std::copy_n(tables, 256, tables + 256);
    std::copy_n(tables, 256, tables + 512);
}

short tvkExposure(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount)
{
    return tvkApplyLut(from, to, rect, exposureLut(amount).data());
}

short tvkCrossProcessing(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue)
{
    return tvkApplyLuts(from, to, rect, crossProcessingLut(red), crossProcessingLut(green),
                        crossProcessingLut(blue));
}
