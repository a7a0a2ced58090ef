// Mirrors, screens and cells.
#include <gtest/gtest.h>

#include <cmath>

#include "libtvk/api/pattern.h"
#include "tests/operations/cases.h"

namespace {

// Checks mirrors, printing screens, stamps and cells with small exact pictures, and recomputes one
// screen independently. In the symmetry example the axis is column 4 / 2 = 2, so column 3 takes
// column 1 and the 4 becomes 2. The cell example averages colours but not alpha: 10 and 11 give
// 10.
const OperationRows rows(
    {
        {"symmetry", whole(tvkSymmetry, tvkSymmetryBoth), 0, tvkTypeBit, tvkUnsuitable},
        {"kaleidoscope", whole(tvkKaleidoscope, 5, 1.0), 0, tvkTypeBit, tvkUnsuitable},
        {"halftone", whole(tvkHalftone, 5u), 0, tvkTypeBit, tvkUnsuitable},
        {"screens", whole(tvkHalftone2, 0.2), 0, tvkTypeBit, tvkUnsuitable},
        {"stamp", whole(tvkStamp, 2, 0), 0, tvkTypeBit, tvkUnsuitable},
        {"cells", whole(tvkPixelate, 20), 0, tvkTypeBit, tvkUnsuitable},
    },
    {
        {"the middle stays", whole(tvkSymmetry, tvkSymmetryBoth),
         Picture(tvkTypeGrey, {{1, 2, 3, 4}, {5, 6, 7, 8}, {0, 0, 0, 0}}),
         Picture(tvkTypeGrey, {{1, 2, 3, 2}, {5, 6, 7, 6}, {1, 2, 3, 2}})},
        {"halftone", whole(tvkHalftone, 1u), Picture(tvkTypeGrey, {{150, 150, 150, 150, 150}}),
         Picture(tvkTypeGrey, {{255, 255, 0, 0, 255}})},
        {"stamp", whole(tvkStamp, 1, 0), Picture(tvkTypeGrey, {{127, 127, 128, 128}}),
         Picture(tvkTypeGrey, {{0, 0, 255, 255}})},
        {"one cell, and alpha stays", whole(tvkPixelate, 1),
         Picture(tvkTypeRgba, {{0, 10, 20, 30, 100, 11, 0, 255}}),
         Picture(tvkTypeRgba, {{50, 10, 10, 30, 50, 10, 10, 255}})},
    });

// Rebuilds each pixel from a formula: black ink is what the brightest channel lacks, and each
// channel adds ink for its distance from that channel. For 200, 100, 200 that is 55 black and 100
// in the second channel.
TEST(Screens, HaveDotsOfTheAmountOfInk)
{
    const double f = 0.13;
    Picture source, printed;
    paint(&source, tvkTypeBgr, 47, 33);
    ASSERT_EQ(tvkHalftone2(&source, &printed, f), tvkOk);
    for (int y = 0; y < source.Height; ++y)
        for (int x = 0; x < source.Width; ++x) {
            const auto cover = [&](int amount, double cosine, double sine) {
                // Turns the pixel into the screen's own axes and counts in cells, each 1 / 0.13,
                // about 7.7 pixels wide.
                const double u = (cosine * x - sine * y) * f, v = (sine * x + cosine * y) * f;
                const double distance = std::hypot(2 * (u - std::floor(u)) - 1, 2 * (v - std::floor(v)) - 1);
                // The radius is the root of the amount, so a dot's area grows with the ink: 64 of
                // 255 gives about half the full radius. The edge is softened over f on both sides.
                const double t = std::clamp((std::sqrt(amount / 255.0) - distance + f) / (2 * f), 0.0, 1.0);
                return t * t * (3 - 2 * t);
            };
            const Colour old = colourAt(source, x, y), found = colourAt(printed, x, y);
            const int most = std::max({old[0], old[1], old[2]});
            // Full black cover still leaves 15 percent of the paper. The four screens are turned
            // by different angles, about 45, 15, -15 and 0 degrees.
            const double paper = 255 * (1 - 0.85 * cover(255 - most, 0.707, 0.707));
            ASSERT_NEAR(found[0], paper * (1 - 0.9 * cover(most - old[0], 0.966, 0.259)), 1);
            ASSERT_NEAR(found[1], paper * (1 - 0.9 * cover(most - old[1], 0.966, -0.259)), 1);
            ASSERT_NEAR(found[2], paper * (1 - 0.9 * cover(most - old[2], 1, 0)), 1);
        }
}

}  // namespace
