// Areas, colours and layers: cropping, canvases, filling, transparency, pasting and free rotation.
#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "libtvk/api/compose.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/tone.h"
#include "tests/operations/cases.h"

namespace {

// A shorter list leaves the remaining bytes 0, so {1, 2, 3} has alpha 0.
typedef std::array<unsigned char, 4> Rgba;

const Rgba white = {255, 255, 255, 255}, black = {0, 0, 0, 255}, red = {255, 0, 0, 255};

// The rectangle is x, y, width and height, and parts outside the picture are cut off: {-2, 1, 4,
// 9} on 3 by 3 pixels keeps columns 0 and 1 of rows 1 and 2. The capture holds its own copy, so
// data() is valid in each run.
Run crop(const std::array<int, 4>& rect)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) { return tvkCrop(from, to, rect.data()); };
}

// Positions 0 to 8 go row by row through a grid of three by three, from the top left to the bottom
// right, and say where the old picture sits. In the examples below, position 8 cuts {1, 2, 3} to
// {2, 3} and puts the new row above it.
Run canvas(int width, int height, const Rgba& colour, int position)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkCanvasResize(from, to, width, height, colour.data(), position);
    };
}

// The bytes are written in the picture's own order, so {7, 8, 9} lands as 7, 8, 9 in a Bgr picture
// too. For a palette the nearest entry is used: 200, 200, 200 picks white from black and white.
// The default rectangle of four zeros fills the whole picture.
Run fill(const Rgba& pixel, const std::array<int, 4>& rect = {})
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkDelete(from, to, rect.data(), pixel.data());
    };
}

// The result has no alpha left. With alpha 128 over {0, 0, 51}, blue 100 becomes 100 * 128 / 255 +
// 51 * 127 / 255 = 75.6, cut to 75.
Run mergeAlpha(const Rgba& background)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkMergeWithAlpha(from, to, background.data());
    };
}

// The old alpha counts for nothing: pixels of the given colour get 0 and the others 255, even if
// both had 9 before. The alpha in the given colour is not compared either.
Run setAlpha(const Rgba& transparent)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkSetAlpha(from, to, transparent.data());
    };
}

// Positive angles turn clockwise as seen: at a right angle the rows {1, 2}, {3, 4}, {5, 6} become
// {5, 3, 1}, {6, 4, 2}. An angle as near as 89.99995 gives the same exact result, without mixed
// edges.
Run turn(double angle, const Rgba& background)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkRotate2(from, to, background.data(), angle);
    };
}

// With mirror 1 every second tile is reversed from left to right, so 1, 2, 3 goes on as 3, 2, 1,
// 1, 2. The rows repeat in their plain order.
Run tile(int width, int height, int mirror)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkImageTiling(from, to, width, height, mirror);
    };
}

// For operations that change the picture itself.
template <class Change>
Run inPlace(const Change& change)
{
    // A nonzero result of the copy ends the run before anything is changed. Without a target the
    // change works on the source itself, which relies on tvkCopy returning 0 when to is null.
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        const short stop = tvkCopy(from, to, nullptr);
        return stop ? stop : change(to ? to : from);
    };
}

// The tolerance is a distance between colours and must not be reached. With 10 around black, {9,
// 3, 3} at the root of 99 is replaced and {10, 0, 0} is not. Tolerance 0 takes exactly the colour,
// and the alpha of a replaced pixel stays.
Run replace(const Rgba& from, const Rgba& to, int tolerance)
{
    return inPlace(
        [=](TVK_BITMAP* picture) { return tvkReplaceColorEx(picture, from.data(), to.data(), tolerance); });
}

// Opacity runs to 255, so 51 is a fifth: 200 over 100 gives 120. With useAlpha the alphas add up:
// 128 over 100 leaves 128 + 100 * 127 / 255 = 177.8, cut to 177. Without it the alpha of the stamp
// is copied like a colour.
Run paste(const Picture& stamp, int x, int y, int opacity, int useAlpha)
{
    return inPlace([=](TVK_BITMAP* picture) {
        // A full copy for each run, so the captured stamp stays as it is. It needs memory, unlike
        // pasteStamp below.
        Picture from = stamp;
        return tvkBitblt(&from, nullptr, picture, x, y, opacity, useAlpha);
    });
}

// The types are bits that can be joined into a set. Rows name such a set together with the result
// that these types give instead of tvkOk.
const int noAlpha = tvkTypeBit | tvkTypeGrey | tvkTypePalette | tvkThreeByteTypes;
const int fewColours = tvkTypeBit | tvkTypeGrey | tvkTypePalette;

// No memory for pictures is needed while the operations run.
const Picture stamp(tvkTypeRgba, {{200, 100, 50, 255, 1, 2, 3, 128}, {9, 9, 9, 0, 250, 250, 250, 77}});

// At x = -1 the first column of the stamp falls outside, so only its second one lands, in column
// 0. Its alphas of 128 and 77 make useAlpha matter.
Run pasteStamp(int opacity, int useAlpha)
{
    return inPlace([=](TVK_BITMAP* picture) {
        // Copies only the struct; the pixels still belong to the shared stamp and must not be
        // freed here.
        TVK_BITMAP from = stamp;
        return tvkBitblt(&from, nullptr, picture, -1, 0, opacity, useAlpha);
    });
}

// Must stay above rows, which reads it while being built: the objects of a file are built in the
// order of their definitions.
const Numbers twoColours = {{10, 20, 30}, {200, 100, 0}};

// Some expected values are worked out so. In inks, {200, 100, 0} has black 255 - 200 = 55, and the
// second ink is (200 - 100) / 200 * 255 = 127.5, cut to 127. With 16 greys one step is 17, so 15
// and 1 become 255 and 17 among 256. When new colours join a palette they come in the order of the
// stamp's palette, not of its pixels: white becomes entry 2, {1, 2, 3} entry 3, and the unused {9,
// 9, 9} is left out.
const OperationRows rows(
    {
        {"crop",
         [](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
             // The + 1 keeps the width above 0 for a picture one pixel wide. The height starts at
             // a third and is still the full one, so it runs past the end and has to be cut: of 9
             // rows, 6 remain.
             const int rect[4] = {from->Width / 3, from->Height / 3, from->Width / 2 + 1, from->Height};
             return tvkCrop(from, to, rect);
         }},
        {"canvas, wider and lower", canvas(60, 2, red, 4)},
        {"canvas, narrower and higher", canvas(2, 40, red, 8)},
        {"fill", fill({1, 2, 3, 4}), Pointwise},
        {"merge alpha", mergeAlpha(white), Pointwise, noAlpha, tvkUnsuitable},
        {"remove alpha",
         [](TVK_BITMAP* from, TVK_BITMAP* to, const int*) { return tvkRemoveAlpha(from, to); }, Pointwise,
         noAlpha, tvkUnsuitable},
        {"set alpha", setAlpha({255, 0, 40}), Pointwise, fewColours, tvkUnsuitable},
        {"replace a colour", replace({127, 127, 40}, red, 120), Pointwise},
        {"turn", turn(5, red)},
        {"turn by more than a right angle", turn(-100, red)},
        {"tile", tile(70, 50, 0), 0, tvkTypeBit},
        {"tile, mirrored", tile(70, 50, 1), 0, tvkTypeBit},
        {"paste", pasteStamp(255, 0)},
        {"paste with alpha", pasteStamp(255, 1)},
        {"paste half", pasteStamp(128, 0)},
    },
    {
        {"cropping keeps what lies inside",
         crop({-2, 1, 4, 9}),
         {tvkTypeGrey, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}},
         {tvkTypeGrey, {{4, 5}, {7, 8}}}},
        {"cropping bits",
         crop({3, 0, 10, 1}),
         {tvkTypeBit, {{0, 0, 0, 1, 0, 1, 1, 0, 0, 1, 0, 1, 1, 0, 0}}},
         {tvkTypeBit, {{1, 0, 1, 1, 0, 0, 1, 0, 1, 1}}}},
        {"cropping the upper rows as they are seen", crop({0, 0, 1, 2}),
         bottomUp({tvkTypeGrey, {{1}, {2}, {3}}}), bottomUp({tvkTypeGrey, {{2}, {3}}})},

        {"an odd column goes to the right",
         canvas(5, 2, {0, 0, 9, 255}, 4),
         {tvkTypeRgb, {{1, 2, 3, 4, 5, 6}}},
         {tvkTypeRgb,
          {{0, 0, 9, 1, 2, 3, 4, 5, 6, 0, 0, 9, 0, 0, 9}, {0, 0, 9, 0, 0, 9, 0, 0, 9, 0, 0, 9, 0, 0, 9}}}},
        {"canvas cut at the left and grown at the top",
         canvas(2, 2, white, 8),
         {tvkTypeGrey, {{1, 2, 3}}},
         {tvkTypeGrey, {{255, 255}, {2, 3}}}},
        {"positions beyond the ninth are the centre",
         canvas(3, 1, black, 9),
         {tvkTypeGrey, {{7}}},
         {tvkTypeGrey, {{0, 7, 0}}}},
        {"the top of a picture that is stored from the bottom", canvas(1, 3, white, 0),
         bottomUp({tvkTypeGrey, {{1}, {2}}}), bottomUp({tvkTypeGrey, {{255}, {1}, {2}}})},
        {"no black columns beside bits",
         canvas(12, 1, white, 3),
         {tvkTypeBit, {{1, 0, 1}}},
         {tvkTypeBit, {{1, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1}}}},
        {"the nearest colour of a palette", canvas(2, 1, {190, 110, 9, 255}, 0),
         Picture(tvkTypePalette, {{0}}).colours(twoColours),
         Picture(tvkTypePalette, {{0, 1}}).colours(twoColours)},
        {"white in few greys", canvas(2, 1, white, 0), Picture(tvkTypeGrey, {{3}}).used(16),
         Picture(tvkTypeGrey, {{3, 15}}).used(16)},
        {"a colour in inks",
         canvas(2, 1, {200, 100, 0, 255}, 0),
         {tvkTypeCmyk, {{1, 2, 3, 4}}},
         {tvkTypeCmyk, {{1, 2, 3, 4, 0, 127, 255, 55}}}},
        {"black in inks",
         canvas(2, 1, black, 0),
         {tvkTypeCmyk, {{1, 2, 3, 4}}},
         {tvkTypeCmyk, {{1, 2, 3, 4, 0, 0, 0, 255}}}},

        {"filling part of a row",
         fill({7, 8, 9, 0}, {1, 0, 9, 1}),
         {tvkTypeBgr, {{1, 1, 1, 2, 2, 2, 3, 3, 3}, {4, 4, 4, 5, 5, 5, 6, 6, 6}}},
         {tvkTypeBgr, {{1, 1, 1, 7, 8, 9, 7, 8, 9}, {4, 4, 4, 5, 5, 5, 6, 6, 6}}}},
        {"filling bits",
         fill({1, 0, 0, 0}, {1, 0, 10, 1}),
         {tvkTypeBit, {{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}}},
         {tvkTypeBit, {{0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0}}}},
        {"filling with a colour of the palette", fill({200, 200, 200, 0}),
         Picture(tvkTypePalette, {{0, 0}}).colours({{0, 0, 0}, {255, 255, 255}}),
         Picture(tvkTypePalette, {{1, 1}}).colours({{0, 0, 0}, {255, 255, 255}})},
        {"nothing to fill beside the picture",
         fill(red, {5, 0, 1, 1}),
         {tvkTypeGrey, {{1, 2}}},
         {tvkTypeGrey, {{1, 2}}}},

        {"alpha over white",
         mergeAlpha(white),
         {tvkTypeRgba, {{100, 150, 200, 0, 100, 150, 200, 255}}},
         {tvkTypeRgb, {{255, 255, 255, 100, 150, 200}}}},
        {"half of it",
         mergeAlpha({0, 0, 51, 255}),
         {tvkTypeBgra, {{100, 150, 200, 128}}},
         {tvkTypeBgr, {{75, 75, 100}}}},
        {"alpha in front",
         mergeAlpha({0, 0, 51, 255}),
         {tvkTypeArgb, {{128, 200, 150, 100}}},
         {tvkTypeBgr, {{75, 75, 100}}}},
        {"one colour becomes transparent",
         setAlpha({1, 2, 3}),
         {tvkTypeBgra, {{3, 2, 1, 9, 1, 2, 3, 9}}},
         {tvkTypeBgra, {{3, 2, 1, 0, 1, 2, 3, 255}}}},

        {"colours nearer than 10",
         replace(black, red, 10),
         {tvkTypeRgb, {{9, 3, 3, 10, 0, 0}}},
         {tvkTypeRgb, {{255, 0, 0, 10, 0, 0}}}},
        {"exactly this colour, whatever its alpha",
         replace({1, 2, 3}, {7, 8, 9}, 0),
         {tvkTypeAbgr, {{50, 3, 2, 1, 50, 3, 2, 2}}},
         {tvkTypeAbgr, {{50, 9, 8, 7, 50, 3, 2, 2}}}},
        {"an entry of the palette", replace({10, 20, 30}, red, 200),
         Picture(tvkTypePalette, {{0, 1}}).colours(twoColours),
         Picture(tvkTypePalette, {{0, 1}}).colours({{255, 0, 0}, {200, 100, 0}})},

        {"smooth edges",
         turn(20, {100, 100, 100, 255}),
         {tvkTypeGrey, {{10, 200, 90, 120}, {250, 30, 60, 100}, {0, 255, 128, 50}}},
         {tvkTypeGrey,
          {{75, 80, 113, 106, 100},
           {173, 135, 105, 109, 102},
           {23, 155, 98, 88, 99},
           {101, 146, 124, 58, 100},
           {100, 100, 99, 100, 100}}}},
        {"nearly a right angle is one",
         turn(89.99995, white),
         {tvkTypeGrey, {{1, 2}, {3, 4}, {5, 6}}},
         {tvkTypeGrey, {{5, 3, 1}, {6, 4, 2}}}},

        {"mirrored tiles",
         tile(8, 5, 1),
         {tvkTypeGrey, {{1, 2, 3}, {4, 5, 6}}},
         {tvkTypeGrey,
          {{1, 2, 3, 3, 2, 1, 1, 2},
           {4, 5, 6, 6, 5, 4, 4, 5},
           {1, 2, 3, 3, 2, 1, 1, 2},
           {4, 5, 6, 6, 5, 4, 4, 5},
           {1, 2, 3, 3, 2, 1, 1, 2}}}},
        {"tiles keep their palette", tile(3, 1, 0), Picture(tvkTypePalette, {{1, 0}}).colours(twoColours),
         Picture(tvkTypePalette, {{1, 0, 1}}).colours(twoColours)},

        {"pasting leaves out what lies outside",
         paste({tvkTypeGrey, {{1, 2}, {3, 4}}}, -1, 1, 255, 0),
         {tvkTypeGrey, {{0, 0}, {0, 0}}},
         {tvkTypeGrey, {{0, 0}, {2, 0}}}},
        {"pasting bits",
         paste({tvkTypeBit, {{1, 0, 1}}}, 6, 0, 255, 0),
         {tvkTypeBit, {{0, 0, 0, 0, 0, 0, 0, 1, 0, 1}}},
         {tvkTypeBit, {{0, 0, 0, 0, 0, 0, 1, 0, 1, 1}}}},
        {"pasting at the top as it is seen", paste({tvkTypeGrey, {{1}, {2}}}, 0, 0, 255, 0),
         bottomUp({tvkTypeGrey, {{0}, {0}, {0}}}), bottomUp({tvkTypeGrey, {{0}, {2}, {1}}})},
        {"alpha is copied when it does not count",
         paste({tvkTypeBgra, {{3, 2, 1, 9}}}, 0, 0, 255, 0),
         {tvkTypeRgba, {{5, 5, 5, 255}}},
         {tvkTypeRgba, {{1, 2, 3, 9}}}},
        {"over an opaque ground",
         paste({tvkTypeRgba, {{200, 100, 0, 128}}}, 0, 0, 255, 1),
         {tvkTypeRgba, {{100, 100, 100, 255}}},
         {tvkTypeRgba, {{150, 100, 49, 255}}}},
        {"over a half transparent ground",
         paste({tvkTypeRgba, {{200, 100, 0, 128}}}, 0, 0, 255, 1),
         {tvkTypeRgba, {{200, 100, 0, 100}}},
         {tvkTypeRgba, {{200, 100, 0, 177}}}},
        {"an opaque picture covers a transparent ground",
         paste({tvkTypeRgb, {{1, 2, 3}}}, 0, 0, 255, 1),
         {tvkTypeRgba, {{5, 5, 5, 0}}},
         {tvkTypeRgba, {{1, 2, 3, 255}}}},
        {"opacity",
         paste({tvkTypeRgb, {{200, 100, 0}}}, 0, 0, 51, 0),
         {tvkTypeBgra, {{100, 100, 100, 7}}},
         {tvkTypeBgra, {{80, 100, 120, 7}}}},
        {"opacity between greys",
         paste({tvkTypeGrey, {{200}}}, 0, 0, 51, 0),
         {tvkTypeGrey, {{100}}},
         {tvkTypeGrey, {{120}}}},
        {"few greys onto many",
         paste(Picture(tvkTypeGrey, {{15, 1}}).used(16), 0, 0, 255, 0),
         {tvkTypeGrey, {{0, 0, 9}}},
         {tvkTypeGrey, {{255, 17, 9}}}},
        {"grey takes on colours and alpha",
         paste({tvkTypeRgba, {{1, 2, 3, 4}}}, 0, 0, 255, 0),
         {tvkTypeGrey, {{0, 9}}},
         {tvkTypeRgba, {{1, 2, 3, 4, 9, 9, 9, 255}}}},
        {"new colours join a palette",
         paste(Picture(tvkTypePalette, {{2, 0}}).colours({{255, 255, 255}, {9, 9, 9}, {1, 2, 3}}), 1, 0, 255,
               1),
         Picture(tvkTypePalette, {{1, 0, 0}}).colours(twoColours),
         Picture(tvkTypePalette, {{1, 3, 2}})
             .colours({{10, 20, 30}, {200, 100, 0}, {255, 255, 255}, {1, 2, 3}})},
        {"a transparent index is left out",
         paste(Picture(tvkTypePalette, {{0, 1}}).colours(twoColours).transparent(0), 0, 0, 255, 1),
         Picture(tvkTypePalette, {{1, 0}}).colours(twoColours),
         Picture(tvkTypePalette, {{1, 1}}).colours(twoColours)},
    });

TEST(Crop, RefusesToLeaveNothing)
{
    Picture picture(tvkTypeGrey, {{1, 2, 3}}), to;
    // Each rectangle misses the picture of 3 by 1 in its own way: it starts behind the last
    // column, has no width or no height, has a negative width, or ends just before column 0.
    for (const std::array<int, 4>& rect :
         {std::array<int, 4>{3, 0, 2, 1}, {0, 0, 0, 1}, {0, 0, 1, 0}, {0, 0, -1, 1}, {-5, 0, 5, 1}}) {
        EXPECT_EQ(tvkCrop(&picture, &to, rect.data()), tvkUnsuitable);
        EXPECT_EQ(tvkCrop(&picture, nullptr, rect.data()), tvkUnsuitable);
    }
    EXPECT_EQ(tvkCanvasResize(&picture, nullptr, 0, 5, nullptr, 0), tvkUnsuitable);
    // The refused calls without a target must not have touched the picture either.
    EXPECT_EQ(exactDifference(Picture(tvkTypeGrey, {{1, 2, 3}}), picture), "");
}

TEST(ReplaceColour, LeavesGreysAsTheyLook)
{
    Picture grey = Picture(tvkTypeGrey, {{0, 3, 15}}).used(16);
    // With 16 greys the step is 255 / 15 = 17, so index 3 looks like 51 and is the one that
    // matches.
    const Rgba middle = {51, 51, 51};
    EXPECT_EQ(tvkReplaceColor(&grey, middle.data(), red.data()), tvkOk);
    // Red can't be stored as a grey, so the picture has to become a palette in which the other
    // greys still look the same.
    EXPECT_EQ(grey.Type, tvkTypePalette);
    EXPECT_EQ(colourAt(grey, 0, 0), Colour({0, 0, 0, 255}));
    EXPECT_EQ(colourAt(grey, 1, 0), Colour({255, 0, 0, 255}));
    EXPECT_EQ(colourAt(grey, 2, 0), Colour({255, 255, 255, 255}));
}

TEST(RedEyes, CorrectsPupilsInsideTheEllipse)
{
    // Red is first set to the mean of green and blue: {200, 110, 40} gets 75. In the clearly red
    // {200, 50, 40} the mean is 45, and then all three drop by 8 to 37, 42, 32. The last case
    // stops at 0 instead of going below. Where red is less than green nothing changes.
    const struct {
        int red, green, blue;
        Colour expected;
    } cases[] = {{200, 50, 40, {37, 42, 32, 255}},    // clearly red: also darker
                 {200, 110, 40, {75, 110, 40, 255}},  // a little
                 {100, 110, 40, {100, 110, 40, 255}},
                 {200, 5, 7, {0, 0, 0, 255}}};
    for (const auto& row : cases) {
        // Three equal rows of three equal pixels, so only the place decides: the centre lies
        // inside the ellipse, while the middle of the left edge lies outside and keeps its colour.
        Picture bgr(tvkTypeBgr, Numbers(3, {row.blue, row.green, row.red, row.blue, row.green, row.red,
                                            row.blue, row.green, row.red}));
        EXPECT_EQ(tvkRedEyes(&bgr, nullptr), tvkOk);
        EXPECT_EQ(colourAt(bgr, 1, 1), row.expected);
        EXPECT_EQ(colourAt(bgr, 0, 1), Colour({row.red, row.green, row.blue, 255}));
    }
    Picture grey(tvkTypeGrey, {{1}});
    EXPECT_EQ(tvkRedEyes(&grey, nullptr), tvkUnsuitable);
}

TEST(RgbToHls, FollowsTheDoubleCone)
{
    // Hue is in degrees and never negative: {255, 0, 51} gives 60 * (0 - 51) / 255 = -12, which
    // becomes 348. For {51, 102, 51} the extremes are 0.4 and 0.2, so lightness is 0.3 and
    // saturation 0.2 / 0.6. Greys have no hue and are given 0.
    const struct {
        int red, green, blue;
        double hue, lightness, saturation;
    } cases[] = {
        {255, 0, 0, 0, 0.5, 1},    {0, 0, 255, 240, 0.5, 1},        {128, 128, 128, 0, 128 / 255., 0},
        {255, 0, 51, 348, 0.5, 1}, {51, 102, 51, 120, 0.3, 1 / 3.}, {255, 255, 204, 60, 0.9, 1}};
    for (const auto& row : cases) {
        double hue, lightness, saturation;
        tvkRgbToHls(row.red, row.green, row.blue, &hue, &lightness, &saturation);
        EXPECT_NEAR(hue, row.hue, 1e-9);
        EXPECT_NEAR(lightness, row.lightness, 1e-9);
        EXPECT_NEAR(saturation, row.saturation, 1e-9);
    }
}

TEST(Rotate, TurnsAsSeenWhateverTheRowOrder)
{
    Picture picture, stored;
    paint(&picture, tvkTypeRgb, 100, 50);
    for (int y = 0; y < 50; ++y)
        for (int x = 0; x < 100; ++x)
            tvkRow(&picture, y)[3 * x + 2] = 0;  // the gradients stay
    ASSERT_EQ(tvkFlipVertical(&picture, &stored, nullptr), tvkOk);
    // Flipped rows and this Origin together show the same picture as before, so both rotations
    // must look alike. The result has to keep the Origin as well.
    stored.Origin = 0x10;
    for (const double angle : {5., 30., 45., 100., -100., 200.}) {
        Picture turned, turnedStored;
        EXPECT_EQ(tvkRotate2(&picture, &turned, white.data(), angle), tvkOk);
        EXPECT_EQ(tvkRotate2(&stored, &turnedStored, white.data(), angle), tvkOk);
        EXPECT_EQ(turnedStored.Origin, 0x10);
        // The middle 20 by 20 pixels lie inside the turned picture at any angle, since half their
        // diagonal is about 14 and half the picture's height 25. No background gets into the
        // comparison.
        const int centre[4] = {turned.Width / 2 - 10, turned.Height / 2 - 10, 20, 20};
        ASSERT_EQ(tvkCrop(&turned, nullptr, centre), tvkOk);
        ASSERT_EQ(tvkCrop(&turnedStored, nullptr, centre), tvkOk);
        // Brings the rows back into the order of the other result, so that equal places are
        // compared. The tolerance of 10 allows for differences in interpolation.
        ASSERT_EQ(tvkFlipVertical(&turnedStored, nullptr, nullptr), tvkOk);
        EXPECT_EQ(difference(turned, turnedStored, 10), "") << angle;
    }
}

TEST(Rotate, GivesRoomForTheCorners)
{
    Picture picture;
    paint(&picture, tvkTypeRgba, 100, 50);
    EXPECT_EQ(tvkRotate2(&picture, nullptr, nullptr, 30), tvkOk);
    // The size is rounded up: 100 * cos 30 + 50 * sin 30 = 111.6 gives 112, and 100 * sin 30 + 50
    // * cos 30 = 93.3 gives 94.
    EXPECT_EQ(picture.Width, 112);
    EXPECT_EQ(picture.Height, 94);
    // Without a background the new corners are fully transparent.
    EXPECT_EQ(colourAt(picture, 0, 0), Colour({0, 0, 0, 0}));
    EXPECT_EQ(tvkRotate2(&picture, nullptr, nullptr, std::nan("")), tvkUnsuitable);
}

// The background's colour must not show in edges that are half transparent.
TEST(Rotate, KeepsColoursNextToTransparentCorners)
{
    Picture picture;
    ASSERT_TRUE(tvkAllock(&picture, tvkTypeBgra, 4, 40, 30));
    // The bytes follow the order of Bgra, so this is blue 40, green 90 and red 200; colourAt puts
    // red first.
    ASSERT_EQ(tvkDelete(&picture, nullptr, nullptr, Rgba{40, 90, 200, 255}.data()), tvkOk);
    ASSERT_EQ(tvkRotate2(&picture, nullptr, nullptr, 17), tvkOk);
    for (int y = 0; y < picture.Height; ++y)
        for (int x = 0; x < picture.Width; ++x) {
            const Colour colour = colourAt(picture, x, y);
            // Nearly transparent pixels are not checked. In the others, mixing in black would show
            // clearly: at alpha 128 red would drop from 200 to about 100.
            if (colour[3] > 100) {
                EXPECT_NEAR(colour[0], 200, 5) << x << ", " << y;
            }
        }
}

TEST(Paste, FindsTheNearestColoursForAFullPalette)
{
    Numbers ramp;
    Numbers indexes(1);
    for (int i = 0; i < 256; ++i) {
        ramp.push_back({i, i, i});
        indexes[0].push_back(i);
    }
    // Entry i is the grey i and no entry is free, so {90, 100, 110} can't be added. The nearest
    // grey is the mean, 100, and the count must stay at 256.
    Picture full = Picture(tvkTypePalette, indexes).colours(ramp);
    Picture source = Picture(tvkTypePalette, {{0}}).colours({{90, 100, 110}});
    EXPECT_EQ(tvkBitblt(&source, nullptr, &full, 3, 0, 255, 0), tvkOk);
    EXPECT_EQ(tvkRow(&full, 0)[3], 100);
    EXPECT_EQ(full.ColorUsed, 256);
}

TEST(Paste, ChangesNothingWhenThePicturesDoNotMeet)
{
    Picture source(tvkTypeRgb, {{1, 2, 3}}), to(tvkTypeGrey, {{5}});
    const int beside[4] = {1, 0, 1, 1};
    // A source rectangle outside the source is refused, but a stamp that misses the target is no
    // error.
    EXPECT_EQ(tvkBitblt(&source, beside, &to, 0, 0, 255, 0), tvkUnsuitable);
    EXPECT_EQ(tvkBitblt(&source, nullptr, &to, 1, 0, 255, 0), tvkOk);
    // Extreme places must not overflow when the size of the stamp is added to them.
    EXPECT_EQ(tvkBitblt(&source, nullptr, &to, INT_MIN, INT_MAX, 255, 0), tvkOk);
    // The target must also stay grey: it would take on colours only if a coloured pixel were
    // really pasted.
    EXPECT_EQ(exactDifference(Picture(tvkTypeGrey, {{5}}), to), "");
}

TEST(Canvas, CutsDeepComponentsToTheirHighBits)
{
    // The :: is needed because the body of a test belongs to a class derived from testing::Test,
    // whose own member Run would be found first.
    const ::Run operations[] = {crop({0, 0, 1, 1}), canvas(1, 1, red, 4), fill(red, {1, 0, 1, 1}),
                                mergeAlpha(white),  turn(180, white),     pasteStamp(255, 0)};
    for (const ::Run& operation : operations) {
        Picture deep, bytes, expected, to;
        ASSERT_TRUE(tvkAllockEx(&deep, tvkTypeRgba, 4, 2, 1, 16));
        // Two pixels of four components with two bytes each make 16 bytes. Neighbouring bytes
        // differ by 16, so taking the wrong half of a component would show.
        for (int i = 0; i < 16; ++i)
            deep.Data[i] = (unsigned char)(i * 16);
        // The picture converted to bytes first gives the reference; operations on the deep one
        // must give the same pixels.
        ASSERT_EQ(tvkConvert(&deep, &bytes, tvkToRgba, 0), tvkOk);
        EXPECT_EQ(operation(&bytes, &expected, nullptr), tvkOk);
        // Runs with a target first, because the call without one below changes deep itself. Up to
        // then deep must keep its 16 bits.
        EXPECT_EQ(operation(&deep, &to, nullptr), tvkOk);
        EXPECT_EQ(deep.BitsPerComponent, 16);
        EXPECT_EQ(operation(&deep, nullptr, nullptr), tvkOk);
        EXPECT_EQ(exactDifference(expected, to), "");
        EXPECT_EQ(exactDifference(expected, deep), "");
    }
}

}  // namespace
