// Print effects: halftone dots, and solid black and white.
#include <cmath>
#include <vector>

#include "libtvk/api/filter.h"
#include "libtvk/api/pattern.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/steps.h"

namespace {

const int refusedTypes = tvkTypeBit | tvkTypeCmyk;
const double lowestFrequency = 0.0001;  // below it the edges of the dots are too steep for floats

// clang-format off
const struct {
    // A tile has side * side thresholds, so a side can be 8 at most; smaller tiles leave the rest
    // of the array unused. The number of levels scales a colour level to the range of the
    // thresholds.
    int side, levels;
    uint8_t thresholds[64];  // row by row
} patterns[] = {
    {5, 5, {4, 2, 1, 3, 5,  2, 1, 3, 5, 4,  1, 3, 5, 4, 2,  3, 5, 4, 2, 1,  5, 4, 2, 1, 3}},
    {4, 9, {4, 2, 7, 5,  3, 1, 8, 6,  7, 5, 4, 2,  8, 6, 3, 1}},
    {8, 33, {13, 7, 8, 14, 17, 21, 22, 18,  6, 1, 3, 9, 28, 31, 29, 23,  5, 2, 4, 10, 27, 32, 30, 24,
             16, 12, 11, 15, 20, 26, 25, 19,  17, 21, 22, 18, 13, 7, 8, 14,  28, 31, 29, 23, 6, 1, 3, 9,
             27, 32, 30, 24, 5, 2, 4, 10,  20, 26, 25, 19, 16, 12, 11, 15}},
    {6, 37, {7, 17, 27, 14, 9, 4,  21, 29, 33, 31, 18, 11,  24, 32, 36, 34, 25, 22,
             19, 30, 35, 28, 20, 10,  8, 15, 26, 16, 6, 2,  5, 13, 23, 12, 3, 1}},
    {8, 65, {7, 21, 33, 43, 36, 19, 9, 4,  16, 27, 51, 55, 49, 29, 14, 11,  31, 47, 57, 61, 59, 45, 35, 23,
             41, 53, 60, 64, 62, 52, 40, 38,  37, 44, 58, 63, 56, 46, 30, 22,  15, 28, 48, 54, 50, 26, 17, 10,
             8, 18, 34, 42, 32, 20, 6, 2,  5, 13, 25, 39, 24, 12, 3, 1}},
    {7, 50, {49, 42, 32, 18, 19, 33, 48,  41, 31, 17, 10, 11, 20, 34,  40, 30, 9, 2, 3, 12, 21,
             39, 29, 8, 1, 4, 5, 22,  43, 28, 16, 7, 6, 13, 23,  44, 38, 27, 15, 14, 24, 35,
             46, 45, 37, 26, 25, 36, 47}},
};
// clang-format on

// The dots of one ink, on a grid that is turned by an angle. A dot's area grows with the amount of ink.
class Screen {
public:
    // The frequency is in cells per pixel, so its products with the cosine and sine are the steps
    // across the turned grid for one pixel. It is also the width of a pixel in cells, which sets
    // how soft the edges are.
    Screen(double cosine, double sine, double frequency, int width)
        : m_cosine(phaseOf(cosine * frequency)),
          m_sine(phaseOf(sine * frequency)),
          m_softness(float(frequency)),
          m_covers(size_t(width))
    {
    }

    // How much of each pixel of a row the ink covers, from 0 to 1, given the radius of its dot there.
    const float* cover(int y, const float* radii)
    {
        // One buffer holds squares, then distances, then covers, so these steps can't change
        // places. The result lasts until the next call, which is why inks that are printed
        // together need a Screen each.
        measure(m_covers.data(), int(m_covers.size()), uint64_t(y), m_cosine, m_sine);
        for (float& square : m_covers)
            square = std::sqrt(square);
        soften(m_covers.data(), radii, int(m_covers.size()), m_softness);
        return m_covers.data();
    }

private:
    // Positions are 64-bit fractions of a cell, so whole cells wrap around by overflow.
    static uint64_t phaseOf(double cells)
    {
        // The remainder lies within half a cell of 0, so scaling by 2^62 fits a signed integer,
        // where 2^64 could overflow. The shift supplies the missing factor of 4: 0.25 becomes
        // 2^60, then 2^62, a quarter of the full range.
        return uint64_t(int64_t(std::remainder(cells, 1.0) * 0x1p62)) << 2;
    }

    // The squares of the distances to the middle of the cell, whose sides are at 1.
    TVK_FAST static void measure(float* squares, int count, uint64_t y, uint64_t cosine, uint64_t sine)
    {
        const uint64_t half = uint64_t(1) << 63;
        // This is the rotation u = x * cosine - y * sine, v = x * sine + y * cosine, with x
        // handled by repeated addition. The added half puts pixel 0, 0 at the corner of a cell.
        uint64_t u = half - y * sine, v = half + y * cosine;
        for (int x = 0; x < count; ++x, u += cosine, v += sine) {
            // Read as signed, the upper 32 bits run from -1 up to 1 with 0 in the middle of the
            // cell. Dropping the lower bits costs little, since the sums keep all 64.
            const float across = float(int32_t(u >> 32)) * 0x1p-31f,
                        down = float(int32_t(v >> 32)) * 0x1p-31f;
            squares[x] = across * across + down * down;
        }
    }

    TVK_FAST static void soften(float* distances, const float* radii, int count, float softness)
    {
        // Distances count half cells, so a pixel is 2 * softness wide and the edge fades over
        // about one pixel.
        const float slope = 0.5f / softness;
        for (int x = 0; x < count; ++x) {
            const float depth = (radii[x] - distances[x]) * slope + 0.5f;
            // A depth of 3 gives (3 - 2 + 1) / 2 = 1, -1 gives 0, and 0.25 stays 0.25.
            const float t =
                (std::abs(depth) - std::abs(depth - 1) + 1) / 2;  // limited to 0 and 1, without a branch
            // Eases in and out, so the edge has no visible kink: 0.25 becomes about 0.16.
            distances[x] = t * t * (3 - 2 * t);
        }
    }

    const uint64_t m_cosine, m_sine;
    const float m_softness;
    std::vector<float> m_covers;
};

TVK_FAST
void printInks(uint32_t* pixels, int count, const float* black, const float* cyan, const float* magenta,
               const float* yellow)
{
    for (int x = 0; x < count; ++x) {
        // Full black still lets 15 percent through and a full colour ink 10 percent. Cyan alone
        // takes red from 255 to 25; with full black as well it drops to 3.
        const float paper = 255 * (1 - 0.85f * black[x]), trifle = 0.01f;  // bare paper must stay 255
        const auto under = [&](float cover) {
            return std::min(int(paper * (1 - 0.9f * cover) + trifle), 255);
        };
        pixels[x] = tvkWithRgb(pixels[x], {under(cyan[x]), under(magenta[x]), under(yellow[x])});
    }
}

void printScreens(TVK_BITMAP& picture, const Area& area, double frequency)
{
    const int width = area.width;
    float radiusOf[256];
    // The root makes the area, not the radius, follow the amount: 64 gives a radius of about 0.5.
    // At 255 the dot touches the sides of its cell but does not reach the corners.
    for (int amount = 0; amount < 256; ++amount)
        radiusOf[amount] = std::sqrt(float(amount) / 255);
    // The grids are turned by 45, 15, -15 and 0 degrees, as equal angles would let the dots of all
    // inks fall on each other.
    Screen black(0.707, 0.707, frequency, width), cyan(0.966, 0.259, frequency, width);
    Screen magenta(0.966, -0.259, frequency, width), yellow(1, 0, frequency, width);
    std::vector<float> radii(4 * size_t(width));
    float *const k = radii.data(), *const c = k + width, *const m = c + width, *const ye = m + width;
    tvkEachRow(picture, area, [&](uint32_t* row, int y) {
        for (int x = 0; x < width; ++x) {
            const Rgb colour = tvkRgbOf(row[x]);
            const int most = colour.most();
            // Black takes over what all three colours lack, and the other inks add the rest. For
            // 200, 120, 40 the amounts are 55 black, 0 cyan, 80 magenta and 160 yellow.
            k[x] = radiusOf[255 - most];
            c[x] = radiusOf[most - colour.red];
            m[x] = radiusOf[most - colour.green];
            ye[x] = radiusOf[most - colour.blue];
        }
        printInks(row, width, black.cover(y, k), cyan.cover(y, c), magenta.cover(y, m), yellow.cover(y, ye));
    });
}

short toBlackAndWhite(TVK_BITMAP* from, TVK_BITMAP* to)
{
    return tvkRecolour(from, to, nullptr, Pixels::Colours, [](Rgb old) {
        // Comparing the sum avoids rounding a mean: grey 127 adds up to 381 and turns black, 128
        // turns white.
        const int level = old.red + old.green + old.blue > 3 * 127 ? 255 : 0;
        return Rgb{level, level, level};
    });
}

}  // namespace

short tvkHalftone(TVK_BITMAP* from, TVK_BITMAP* to, unsigned pattern)
{
    if (from->Type & refusedTypes)
        return tvkUnsuitable;
    // An unknown pattern number falls back to the first pattern.
    const auto& dots = patterns[pattern < std::size(patterns) ? pattern : 0];
    return tvkChange(from, to, nullptr, Pixels::Colours, [&](TVK_BITMAP& picture, const Area& area) {
        tvkEachRow(picture, area, [&](uint32_t* row, int y) {
            for (int x = 0; x < area.width; ++x) {
                const int threshold = dots.thresholds[y % dots.side * dots.side + x % dots.side];
                // With the 4 by 4 pattern of 9 levels, level 128 scales to 4, so thresholds 1 to 3
                // light up: 6 of 16 pixels.
                const auto dot = [&](int level) { return threshold < dots.levels * level / 255 ? 255 : 0; };
                const Rgb old = tvkRgbOf(row[x]);
                row[x] = tvkWithRgb(row[x], {dot(old.red), dot(old.green), dot(old.blue)});
            }
        });
    });
}

short tvkHalftone2(TVK_BITMAP* from, TVK_BITMAP* to, double frequency)
{
    // The negated comparison refuses NaN too. An infinite frequency has no remainder to make a
    // phase from.
    if (from->Type & refusedTypes || !(frequency >= lowestFrequency) || !std::isfinite(frequency))
        return tvkUnsuitable;
    return tvkChange(from, to, nullptr, Pixels::Colours,
                     [&](TVK_BITMAP& picture, const Area& area) { printScreens(picture, area, frequency); });
}

short tvkStamp(TVK_BITMAP* from, TVK_BITMAP* to, int radius, int)
{
    if (from->Type & refusedTypes)
        return tvkUnsuitable;
    // The blur has to come first: it smooths the outlines that the threshold then cuts, while the
    // other order would bring greys back.
    return Steps(from).then(tvkStackBlur, radius).then(toBlackAndWhite).handOver(to);
}
