// Each byte draws one random number, which picks one of the equally likely quantiles of its distribution.
#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "libtvk/api/effect.h"
#include "libtvk/ops/frame/frame.h"
#include "libtvk/ops/frame/random.h"

namespace {

const int quantileBits = 12, quantiles = 1 << quantileBits;
const int poissonBits = 10;        // fewer: there is a table per level, and all should fit in the cache
const double largestAmount = 1e4;  // more looks the same

typedef std::array<float, quantiles> Quantiles;

Quantiles quantilesOf(double (*inverseDistribution)(double))
{
    Quantiles values;
    for (int i = 0; i < quantiles; ++i)
        values[size_t(i)] = float(inverseDistribution((i + 0.5) / quantiles));
    return values;
}

double inverseUniform(double share)
{
    return share - 0.5;
}

double inverseLaplace(double share)
{
    return share <= 0.5 ? std::log(2 * share) : -std::log(2 * (1 - share));
}

// By Newton's method, which from 0 never overshoots.
double inverseNormal(double share)
{
    double x = 0, step = 1;
    while (std::abs(step) > 1e-6) {
        step = (share - std::erfc(-x / M_SQRT2) / 2) * std::sqrt(2 * M_PI) * std::exp(x * x / 2);
        x += step;
    }
    return x;
}

// Noise that is added to a level, with a spread that may depend on it.
class AddedNoise {
public:
    AddedNoise(int kind, double amount)
    {
        static const Quantiles shapes[] = {quantilesOf(inverseUniform), quantilesOf(inverseNormal),
                                           quantilesOf(inverseLaplace)};
        m_shape = shapes[kind].data();
        // A sensor's noise: one part grows with the light, the other is always there.
        const double floorVariance = 400;
        for (int level = 0; level < 256; ++level)
            m_spread[level] =
                float(kind == tvkNoiseGaussian ? std::sqrt(level * amount * amount + floorVariance) : amount);
    }

    uint8_t operator()(int level, uint16_t chance) const
    {
        const int value = int(float(level) + m_spread[level] * m_shape[chance >> (16 - quantileBits)]);
        return uint8_t(std::clamp(value, 0, 255));
    }

private:
    const float* m_shape;
    float m_spread[256];
};

// Shot noise: each level step stands for `rate` photons.
class PoissonNoise {
public:
    explicit PoissonNoise(double rate) : m_levels(size_t(256) << poissonBits)
    {
        for (int level = 1; level < 256; ++level)
            fill(&m_levels[size_t(level) << poissonBits], level * rate, rate);
    }

    uint8_t operator()(int level, uint16_t chance) const
    {
        return m_levels[size_t(level << poissonBits | chance >> (16 - poissonBits))];
    }

private:
    // Counts more than six deviations from the mean have no quantile.
    static void fill(uint8_t* table, double mean, double rate)
    {
        const double reach = 6 * std::sqrt(mean) + 6;
        const int first = int(std::max(mean - reach, 0.0));
        std::vector<double> sums = {1};
        double weight = 1;
        for (int count = first + 1; count <= mean + reach; ++count)
            sums.push_back(sums.back() + (weight *= mean / count));
        uint8_t* next = table;
        for (size_t i = 0; i < sums.size(); ++i) {
            uint8_t* const end = table + std::lround(sums[i] / sums.back() * (1 << poissonBits));
            std::fill(next, end, uint8_t(std::min((first + double(i)) / rate, 255.0)));
            next = end;
        }
    }

    std::vector<uint8_t> m_levels;
};

// Alpha is preserved. One 64-bit random number serves the channels of a pixel.
template <class Noise>
void addNoise(TVK_BITMAP& picture, const Area& area, const Noise& noise)
{
    int red, green, blue, alpha;
    GetComponentIndex(&picture, &red, &green, &blue, &alpha);
    const int step = picture.BytePerPixel, firstColour = alpha == 0 ? 1 : 0;
    Random random(picture);
    for (int y = area.y; y < area.y + area.height; ++y) {
        uint8_t* pixel = tvkRow(&picture, y) + ptrdiff_t(area.x) * step + firstColour;
        for (int x = area.width; x > 0; --x, pixel += step) {
            const uint64_t chance = random.bits();
            pixel[0] = noise(pixel[0], uint16_t(chance));
            if (step == 1)
                continue;
            pixel[1] = noise(pixel[1], uint16_t(chance >> 16));
            pixel[2] = noise(pixel[2], uint16_t(chance >> 32));
        }
    }
}

}  // namespace

short tvkNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int kind, double amount)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    if (from->Type == tvkTypeCmyk || kind < tvkNoiseUniform || kind > tvkNoisePoisson || std::isnan(amount) ||
        (kind == tvkNoisePoisson && amount <= 0))
        return tvkUnsuitable;
    amount = std::clamp(amount, -largestAmount, largestAmount);
    return tvkChange(from, to, rect, Pixels::Colours, [&](TVK_BITMAP& picture, const Area& area) {
        if (kind == tvkNoisePoisson)
            addNoise(picture, area, PoissonNoise(amount));
        else
            addNoise(picture, area, AddedNoise(kind, amount));
    });
}

short tvkAddUniformNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount)
{
    return tvkNoise(from, to, rect, tvkNoiseUniform, amount);
}

short tvkAddGaussianNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount)
{
    return tvkNoise(from, to, rect, tvkNoiseGaussian, amount);
}

short tvkAddLaplacianNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount)
{
    return tvkNoise(from, to, rect, tvkNoiseLaplacian, amount);
}

short tvkAddPoissonNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount)
{
    return tvkNoise(from, to, rect, tvkNoisePoisson, amount);
}
