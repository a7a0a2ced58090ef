// The operations that move, repeat and regroup pixels.
#include <gtest/gtest.h>

#include "libtvk/api/distort.h"
#include "libtvk/api/tone.h"
#include "tests/operations/cases.h"

namespace {

Picture grey(const Numbers& rows)
{
    return Picture(tvkTypeGrey, rows);
}

// One column, so that only the rows matter. Interpolating the odd rows gives (0 + 21) / 2 = 10 and
// (21 + 40) / 2 = 30; interpolating the even ones changes only the middle row, to (50 + 90) / 2 =
// 70, because the first and last lack a neighbour on one side.
const Numbers fiveRows = {{0}, {50}, {21}, {90}, {40}};

// Most rows refuse bits with the default result; those that name tvkUnsuitable differ only in that
// answer. In the mosaic example the left block of 2 averages three columns, 181 / 6 = 30, where
// its own four pixels would give 15. The calm marble takes each row from two rows further down and
// repeats the last one at the end.
const OperationRows rows(
    {
        {"slice", tvkSlice, TakesRectangle, tvkTypeBit},
        {"shear", tvkShear, TakesRectangle, tvkTypeBit},
        {"spread", with(tvkSpread, 9), TakesRectangle, tvkTypeBit},
        {"band", whole(tvkExplodeBand, 250), 0, tvkTypeBit, tvkUnsuitable},
        {"mosaic", with(tvkMosaic, 4), TakesRectangle, tvkTypeBit},
        {"tile", with(tvkTile, 4), TakesRectangle, tvkTypeBit},
        {"pointillize", whole(tvkPointillize, 5), 0, tvkTypeBit},
        {"hatching", whole(tvkCrossHatching, 0)},
        {"oil", with(tvkOil, 2), TakesRectangle, tvkTypeBit},
        {"oil 2", with(tvkOil2, 2), TakesRectangle, tvkTypeBit},
        {"swirl", with(tvkSwirl, 200), TakesRectangle, tvkTypeBit},
        {"lens", with(tvkLens, 100), TakesRectangle, tvkTypeBit},
        {"waves", with(tvkWaves, 50, 90, 100), TakesRectangle, tvkTypeBit},
        {"marble", whole(tvkMarble, 4, 0, 1), 0, tvkTypeBit, tvkUnsuitable},
        {"crystallize", whole(tvkCrystallize, tvkGridTriangular, 1, 4, 100, 0.5), 0, tvkTypeBit,
         tvkUnsuitable},
        {"de-interlace", with(tvkDeinterlace, 0u), TakesRectangle, tvkTypeBit},
        {"old movies", with(tvkOldMovies, 50), TakesRectangle | Pointwise, tvkTypeBit},
    },
    {
        {"blocks reach into their neighbours", with(tvkMosaic, 2), grey({{0, 30, 60}, {0, 30, 61}}),
         grey({{30, 30, 60}, {30, 30, 60}})},
        {"no room for a tile", with(tvkTile, 2), grey({{1, 2}, {3, 4}}), grey({{255, 255}, {255, 255}})},
        {"spread by 1", with(tvkSpread, 1), grey(fiveRows), grey(fiveRows)},
        {"swirl by 0", with(tvkSwirl, 0), grey({{1, 2, 3}, {4, 5, 6}}), grey({{1, 2, 3}, {4, 5, 6}})},
        {"no lens", with(tvkLens, 0), grey({{1, 2}, {3, 4}}), grey({{1, 2}, {3, 4}})},
        {"calm waves", with(tvkWaves, 7, 30, 0), grey(fiveRows), grey(fiveRows)},
        {"marble without turbulence", whole(tvkMarble, 2, 0, 0), grey(fiveRows),
         grey({{21}, {90}, {40}, {40}, {40}})},
        {"square cells", whole(tvkCrystallize, tvkGridSquare, 0, 2, 0, 0), grey({{1, 2, 3, 4}, {5, 6, 7, 8}}),
         grey({{6, 6, 8, 8}, {6, 6, 8, 8}})},
        {"cell edges", whole(tvkCrystallize, tvkGridSquare, 0, 2, 0, 0.5), grey({{1, 2, 3, 4}, {5, 6, 7, 8}}),
         grey({{0, 0, 0, 0}, {0, 6, 0, 8}})},
        {"odd rows interpolated", with(tvkDeinterlace, 1u), grey(fiveRows),
         grey({{0}, {10}, {21}, {30}, {40}})},
        {"even rows interpolated", with(tvkDeinterlace, 0u), grey(fiveRows),
         grey({{0}, {50}, {70}, {90}, {40}})},
        {"odd rows duplicated", with(tvkDeinterlace, 3u), grey(fiveRows), grey({{0}, {0}, {21}, {21}, {40}})},
        {"even rows duplicated", with(tvkDeinterlace, 2u), grey(fiveRows),
         grey({{50}, {50}, {90}, {90}, {40}})},
        {"stitches", whole(tvkCrossStiching, 3), Picture(tvkTypeArgb, {{9, 1, 2, 3, 9, 1, 2, 3, 9, 1, 2, 3}}),
         Picture(tvkTypeArgb, {{9, 0, 0, 0, 9, 1, 2, 3, 9, 0, 0, 0}})},
        {"hatching by darkness", whole(tvkCrossHatching, 4),
         Picture(tvkTypeRgb, {{255, 255, 255, 127, 127, 127, 0, 0, 0}}),
         Picture(tvkTypeRgb, {{255, 255, 255, 0, 0, 0, 255, 255, 255}})},
        {"magenta tint", with(tvkOldMovies, 100), Picture(tvkTypeBgr, {{0, 0, 0, 0, 0, 100}}),
         Picture(tvkTypeBgr, {{64, 32, 64, 86, 54, 86}})},
    });

TEST(Distortions, BringNoColourFromOutside)
{
    // Pure white, so a sample taken from beyond the edge shows up as soon as it brings in any
    // other value.
    const Picture white = grey(Numbers(30, std::vector<int>(41, 255)));
    // The name needs its leading colons: inside a test, plain Run would find the member function
    // of testing::Test.
    for (const ::Run& run : {with(tvkSwirl, 300), with(tvkSpread, 32), with(tvkWaves, 30, 0, 100),
                             with(tvkLens, 100), whole(tvkPointillize, 7)}) {
        // The operation works in place, so each one starts from a fresh copy.
        Picture picture = white;
        EXPECT_EQ(run(&picture, nullptr, nullptr), tvkOk);
        EXPECT_EQ(exactDifference(white, picture), "");
    }
}

// Red and green say where a pixel came from.
TEST(Distortions, TakePixelsFromWhereTheyShould)
{
    // Starts as 96 empty rows, each of which receives 128 pixels of three numbers. The largest,
    // 127 + 95 = 222, fits into a byte.
    Numbers places(96);
    for (int y = 0; y < 96; ++y)
        for (int x = 0; x < 128; ++x)
            places[size_t(y)].insert(places[size_t(y)].end(), {x, y, x + y});
    // The first swirl can be followed by hand. The centre is 64, 48 and the pixel lies 32 to the
    // right of it; turned by 60 degrees it comes from 64 + 16 = 80 and 48 + 27.7, which is cut to
    // 75.
    const struct {
        ::Run run;
        int x, y;
        Colour expected;
    } cases[] = {
        {with(tvkSwirl, 240), 96, 48, {80, 75, 155, 255}},  // half way out it turns by 60 degrees
        {with(tvkLens, 100), 100, 48, {88, 48, 136, 255}},
        {with(tvkLens, 50), 64, 62, {64, 57, 121, 255}},
        {with(tvkWaves, 100, 90, 50), 64, 48, {76, 55, 131, 255}},
        {whole(tvkExplodeBand, 100), 50, 50, {54, 53, 107, 255}},
    };
    for (const auto& row : cases) {
        Picture picture(tvkTypeRgb, places);
        ASSERT_EQ(row.run(&picture, nullptr, nullptr), tvkOk);
        const Colour found = colourAt(picture, row.x, row.y);
        // Alpha is left out, and each channel may be off by 1 for the rounding of positions.
        for (size_t i = 0; i < 3; ++i)
            EXPECT_NEAR(found[i], row.expected[i], 1) << "case " << &row - cases;
    }
}

// On a picture wider than the strips that it is painted in.
TEST(Oil, AgreesWithCountingEachWindow)
{
    // The rectangle covers columns 2 to 297 and rows 1 to 7, which leaves a border on each side.
    const int width = 300, height = 9, radius = 3, rect[4] = {2, 1, width - 4, height - 2};
    Picture source, levels, bands;
    paint(&source, tvkTypeRgb, width, height);
    ASSERT_EQ(tvkOil(&source, &levels, rect, radius), tvkOk);
    ASSERT_EQ(tvkOil2(&source, &bands, rect, radius), tvkOk);
    for (int y = rect[1]; y < height - 1; ++y)
        for (int x = rect[0]; x < width - 2; ++x) {
            // The bands run from 0 to 50, so there are 51: white has brightness 255 and falls into
            // band 50 * 255 / 255 = 50.
            int greens[256] = {}, inBand[51] = {}, redOfBand[51] = {};
            // The window is not cut alike on all sides. Above and to the left it reaches out of
            // the rectangle up to the picture's edge, below and to the right it ends with the
            // rectangle.
            for (int row = std::max(y - radius, 0); row <= std::min(y + radius, height - 2); ++row)
                for (int column = std::max(x - radius, 0); column <= std::min(x + radius, width - 3);
                     ++column) {
                    const Colour colour = colourAt(source, column, row);
                    const int band = 50 * ((77 * colour[0] + 150 * colour[1] + 29 * colour[2]) >> 8) / 255;
                    ++greens[colour[1]];
                    ++inBand[band];
                    redOfBand[band] += colour[0];
                }
            // Compares how often the value occurs and not the value itself, since several greens
            // may share the highest count.
            ASSERT_EQ(greens[colourAt(levels, x, y)[1]], *std::max_element(greens, greens + 256))
                << x << ", " << y;
            // Of equally full bands max_element returns the first, so a tie has to go to the
            // darkest band in the operation too.
            const auto band = std::max_element(inBand, inBand + 51) - inBand;
            // The division cannot be by zero, as the window contains at least the pixel itself.
            ASSERT_EQ(colourAt(bands, x, y)[0], redOfBand[band] / inBand[band]) << x << ", " << y;
        }
}

}  // namespace
