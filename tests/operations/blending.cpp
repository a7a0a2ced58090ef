// Layers, masks and blurs along a line.
#include <gtest/gtest.h>

#include <cmath>

#include "libtvk/api/blend.h"
#include "libtvk/api/filter.h"
#include "tests/operations/cases.h"

namespace {

const unsigned char red[3] = {255, 0, 0};

Run masked(const Numbers& mask, int opacity, bool stretch, bool useAlpha)
{
    // The mask is built once and kept inside the returned function, so &mask stays valid in each
    // run. Mask value 0 lays the colour on and 255 leaves the picture as it was: {0, 255} repeated
    // at opacity 100 turns the greys 7, 8, 9 into red, 8, red.
    return [mask = Picture(tvkTypeGrey, mask), opacity, stretch, useAlpha](auto from, auto to, auto) {
        return tvkMask(from, to, &mask, opacity, red, stretch, stretch, useAlpha);
    };
}

Run blended(const Picture& layer, int mode)
{
    // The capture copies the layer, so &layer points into the returned function and not at the
    // caller's temporary.
    return [=](auto from, auto to, auto) { return tvkCombine(from, to, &layer, 100, mode); };
}

// In the quick blur example the copies are laid at half strength, 200 over 0 giving 100. The last
// 0 shows that the second copy is taken from the source: a copy of the first result would leave 50
// there.
const OperationRows rows(
    {
        {"mask", masked({{0, 255}, {90, 30}}, 80, true, false)},
        {"layer", blended(Picture(tvkTypeGrey, {{0, 255}, {90, 30}}), tvkBlendScreen)},
        {"motion blur", whole(tvkMotionBlur, 200, 9), 0, tvkTypeBit},
        {"quick motion blur", whole(tvkQuickMotionBlur, 45, 8)},
    },
    {
        {"a repeated mask", masked({{0, 255}}, 100, false, false), Picture(tvkTypeGrey, {{7, 8, 9}}),
         Picture(tvkTypeRgb, {{255, 0, 0, 8, 8, 8, 255, 0, 0}})},
        {"a mask multiplies alpha", masked({{0}}, 50, false, true),
         Picture(tvkTypeAbgr, {{255, 3, 2, 1, 100, 3, 2, 1}}),
         Picture(tvkTypeRgba, {{1, 2, 3, 128, 1, 2, 3, 50}})},
        {"a stretched layer covers by its alpha",
         blended(Picture(tvkTypeRgba, {{9, 9, 9, 0, 1, 2, 3, 255}}), tvkBlendNormal),
         Picture(tvkTypeGrey, {{50, 60, 70}}), Picture(tvkTypeRgb, {{50, 50, 50, 60, 60, 60, 1, 2, 3}})},
        {"a quick blur lays copies at 1 and 2", whole(tvkQuickMotionBlur, 0, 4),
         Picture(tvkTypeGrey, {{200, 0, 0, 0}}), Picture(tvkTypeGrey, {{200, 100, 100, 0}})},
    });

TEST(Blending, FollowsItsModes)
{
    // Lies outside 0 to 255, so a refused mode can't be mistaken for a colour.
    const int noMode = -1;
    // Of 100 under 200, by mode.
    const int expected[] = {78,  199, 100, 133, 187, 254,    58,     221,    133, 100, 254,   0,
                            200, 144, 230, 199, 126, noMode, noMode, noMode, 132, 132, noMode};
    const Picture layer(tvkTypeGrey, {{200}});
    // The index is the mode's number, so the table must keep that order. Mode 0 gives 100 * 200 /
    // 255 = 78.4, cut to 78, and mode 7 gives 255 - 155 * 55 / 255 = 221.6, cut to 221.
    for (int mode = 0; mode < int(std::size(expected)); ++mode) {
        Picture picture(tvkTypeBgra, {{100, 100, 100, 255}});
        const short result = tvkCombine(&picture, nullptr, &layer, 100, mode);
        EXPECT_EQ(result ? noMode : colourAt(picture, 0, 0)[0], expected[mode]) << mode;
    }
}

TEST(MotionBlur, IsTheMeanOfTheSamplesInsideThePicture)
{
    Picture source;
    paint(&source, tvkTypeGrey, 13, 17);
    for (const int angle : {0, 30, 90, 95, 180, 270}) {
        Picture blurred;
        const int distance = 9;
        ASSERT_EQ(tvkMotionBlur(&source, &blurred, angle, distance), tvkOk);
        for (int y = 0; y < source.Height; ++y)
            for (int x = 0; x < source.Width; ++x) {
                int sum = 0, count = 0;
                for (int i = 0; i < distance; ++i) {
                    // The small shift keeps rounding errors from reaching the neighbouring pixel.
                    // At 180 degrees the sine is about 1e-16 and not 0, so without it the row
                    // would fall just below y and be cut to y - 1.
                    const double column = x + 1e-6 + i * std::cos(angle * M_PI / 180);
                    // Rows count downwards, hence the minus: at 90 degrees the samples climb from
                    // y to y - 8.
                    const double row = y + 1e-6 - i * std::sin(angle * M_PI / 180);
                    // Samples outside are left out of the count too. At angle 0, x = 10 of 13
                    // columns averages only columns 10, 11 and 12. The sample at i = 0 is inside,
                    // so count is at least 1.
                    if (column >= 0 && column < source.Width && row >= 0 && row < source.Height) {
                        sum += tvkRow(&source, int(row))[int(column)];
                        ++count;
                    }
                }
                ASSERT_EQ(tvkRow(&blurred, y)[x], sum / count) << angle << ": " << x << ", " << y;
            }
    }
}

TEST(BlurMap, BlursTheRimAndLeavesTheMiddle)
{
    for (const bool radial : {false, true}) {
        Picture map, source, blurred;
        paint(&source, tvkTypeRgb, 20, 100);
        ASSERT_EQ(tvkCreateBlurMap(&map, 20, 100, radial, 0.2, 0.6, 1), tvkOk);
        ASSERT_EQ(tvkStackBlur(&source, &blurred, 5), tvkOk);
        // The composition below works in place, and the untouched source is still needed for the
        // comparison.
        Picture picture = source;
        ASSERT_EQ(tvkBlurCompose(&picture, nullptr, &map, 5), tvkOk);
        // Row 20 lies halfway between the fully blurred rows up to 9 and the sharp ones from 31,
        // so the map is at half strength there. Column 10 is the middle of the width, where both
        // kinds of map must meet the same expectations.
        EXPECT_NEAR(tvkRow(&map, 20)[10], 127, 1);
        for (const int y : {0, 9, 91, 99})
            EXPECT_EQ(colourAt(picture, 10, y), colourAt(blurred, 10, y)) << y;
        for (const int y : {31, 68})
            EXPECT_EQ(colourAt(picture, 10, y), colourAt(source, 10, y)) << y;
    }
}

}  // namespace
