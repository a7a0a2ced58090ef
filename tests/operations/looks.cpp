// Ready-made looks, drawings and colour tables.
#include <gtest/gtest.h>

#include "libtvk/api/look.h"
#include "libtvk/core/bitmap/ownedbitmap.h"
#include "tests/operations/cases.h"

namespace {

// Runs picture effects, drawings and colour tables on small pictures and compares the results,
// with separate tests for what a row of source and expected picture cannot express. The helpers
// turn calls of different shapes into one Run that takes source, destination and rectangle. An
// effect that changes its only picture runs on a copy, which is then handed over, so the source
// keeps its pixels; without a destination, or for a bit picture, it works straight on the source.
// The first failing step ends the chain, so nothing is handed over after an error.
template <class Operation, class... Arguments>
Run inPlace(Operation operation, Arguments... arguments)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) -> short {
        if (!to || from->Type == tvkTypeBit)
            return operation(from, arguments...);
        OwnedBitmap copy;
        const short stop = tvkCopy(from, &copy, nullptr);
        const short result = stop ? stop : operation(&copy, arguments...);
        return result ? result : copy.handOver(from, to);
    };
}

Run vignette(int add, double radius)
{
    return [=](auto from, auto to, auto) { return tvkAddVignette(from, to, 0, 0, add, 1, radius); };
}

Run sketch3(int style, const TVK_BITMAP* texture = nullptr)
{
    return whole(tvkSketch3, style, 25, true, 64, 0.0, 0.0, texture, 0, nullptr, nullptr);
}

Picture rgb(const Numbers& rows)
{
    return Picture(tvkTypeRgb, rows);
}

// Writes each level three times, so {{103}} becomes the Rgb row 103, 103, 103. With a neutral
// source, a tint shows up as a difference between the channels, as when "retro 1" turns 255 into
// 247, 218, 174.
Picture greys(const Numbers& rows)
{
    Numbers tripled(rows.size());
    for (size_t y = 0; y < rows.size(); ++y)
        for (const int level : rows[y])
            tripled[y].insert(tripled[y].end(), 3, level);
    return rgb(tripled);
}

// Four blocks of 2 x 2 pixels with one value each, so that a single result pixel tells which
// quarter it came from. The picture is static because sketch3 receives only its address, which
// must still be valid when the Run is called.
const Picture& quarters()
{
    static const Picture texture(tvkTypeGrey,
                                 {{10, 10, 20, 20}, {10, 10, 20, 20}, {30, 30, 40, 40}, {30, 30, 40, 40}});
    return texture;
}

const unsigned char orange[3] = {255, 128, 0};

// The first list gives a name, a Run, traits, refused types and the refusal code; the second gives
// a name, a Run, a source and the exact result. Pointwise may stand only where a pixel's result
// depends on nothing but that pixel, so the vignette, which depends on position, has 0. The Abgr
// example also pins down byte order: orange, given as 255, 128, 0, is stored as 0, 128, 255 behind
// an alpha of 9 that stays.
const OperationRows rows(
    {
        {"retro", inPlace(tvkEffect, 3), Pointwise, tvkTypeBit},
        {"retro with streaks", inPlace(tvkEffect, 10), 0, tvkTypeBit},
        {"gradient", inPlace(tvkEffect3, 11, 50), Pointwise, tvkTypeBit},
        {"vignette", vignette(true, 1.4), 0, tvkTypeBit, tvkUnsuitable},
        {"vivid blur", whole(tvkVividBlur, 100, 3), 0, tvkTypeBit},
        {"thermal", whole(tvkThermal, 0), 0, tvkTypeBit},
        {"sketch", whole(tvkSketch, true, 3, 100), 0, tvkTypeBit},
        {"charcoal", whole(tvkCharcoal), 0, tvkTypeBit},
        {"photo bar", whole(tvkPhotoBar), 0, tvkTypeBit},
        {"pop", whole(tvkPop, 4), 0, tvkTypeBit},
        {"hope", whole(tvkHope), 0, tvkTypeBit},
        {"night vision", whole(tvkNightVision, true, 1.4, 1.3), 0, tvkTypeBit},
        {"silver", whole(tvkSilver), Pointwise, tvkTypeBit},
        {"tv", whole(tvkTV, 2, 50), 0, tvkTypeBit},
        {"saturate", [](auto... pictures) { return tvkSaturate(pictures..., 2); }, TakesRectangle | Pointwise,
         tvkTypeBit},
        {"contour", whole(tvkContour, 4), 0, tvkTypeBit, tvkUnsuitable},
        {"poster drawing", sketch3(tvkSketchPoster), 0, tvkTypeBit, tvkUnsuitable},
    },
    {
        {"retro 1 tints white", inPlace(tvkEffect, 1), greys({{255}}), rgb({{247, 218, 174}})},
        {"retro 4 lifts black", inPlace(tvkEffect, 4), Picture(tvkTypeGrey, {{0}}), rgb({{43, 27, 86}})},
        {"retro 6 comes after the curves", inPlace(tvkEffect2, 15), greys({{255}}), rgb({{255, 255, 162}})},
        {"a curve meets its points", inPlace(tvkEffect2, 7), greys({{0, 128}}),
         rgb({{0, 0, 65, 157, 147, 146}})},
        {"red filter", inPlace(tvkEffect3, 2, 100), rgb({{250, 0, 0, 100, 200, 50}}), greys({{255, 112}})},
        {"half an orange filter", inPlace(tvkEffect3, 3, 50), greys({{0}}), greys({{25}})},
        {"faded", inPlace(tvkEffect3, 12, 100), greys({{103}}), greys({{100}})},
        {"vignette", vignette(true, 1), greys({{200, 200, 200, 200, 200}}), greys({{0, 149, 200, 149, 0}})},
        {"vignette undone", vignette(false, 1), greys({{0, 149, 200}, {0, 149, 200}, {0, 149, 200}}),
         greys({{255, 255, 255}, {255, 149, 255}, {255, 255, 255}})},
        {"coloured vignette off the middle",
         [](auto from, auto to, auto) { return tvkAddVignette(from, to, 1.0, 1.0, 1, 0, orange); },
         Picture(tvkTypeAbgr, {{9, 1, 2, 3, 8, 1, 2, 3, 7, 1, 2, 3}}),
         Picture(tvkTypeAbgr, {{9, 0, 128, 255, 8, 0, 128, 255, 7, 1, 2, 3}})},
        {"hope has stripes", whole(tvkHope), greys({{180}, {180}}), rgb({{112, 150, 158}, {252, 227, 166}})},
        {"hues", whole(tvkThermal3), Picture(tvkTypeGrey, {{0, 64, 128, 192}}),
         rgb({{255, 0, 0, 127, 0, 255, 0, 255, 255, 131, 255, 0}})},
        {"tritone has no specks", whole(tvkTritone), greys({{0, 127, 128, 255}}),
         rgb({{255, 0, 0, 0, 254, 0, 0, 255, 0, 0, 0, 254}})},
        {"silver", whole(tvkSilver), greys({{63, 127, 255}}), rgb({{251, 251, 251, 77, 84, 87, 86, 94, 97}})},
        {"tv", whole(tvkTV, 1, 50), Picture(tvkTypeGrey, {{200}, {200}, {200}, {200}}),
         Picture(tvkTypeGrey, {{99}, {200}, {200}, {99}})},
        {"saturate", whole(tvkSaturate, nullptr, 2), rgb({{200, 100, 0}}), rgb({{255, 100, 0}})},
        {"lines on white", sketch3(tvkSketchOnWhite), greys({{0, 0, 10, 10}}), greys({{255, 215, 215, 255}})},
        {"the soft curve", whole(tvkSketch2, 1, false, 2, nullptr, 0.0, 0.0, 0.0, nullptr, nullptr),
         greys({{0, 0, 16}}), greys({{255, 255 - 79, 255 - 79}})},
        {"contour", whole(tvkContour, 2), greys({{0, 255, 255}}), greys({{0, 0, 255}})},
    });

TEST(Drawings, HatchEachShadeWithItsQuarterOfTheTexture)
{
    // The levels sit on both sides of a step: 25 takes the quarter of 40 and 26 that of 30, while
    // 178 still takes 10 and 179 leaves white paper. The first element is spelled as std::pair
    // because the type of the list cannot be deduced from bare braces.
    for (const auto& [level, expected] : {std::pair(25, 40), {26, 30}, {77, 20}, {178, 10}, {179, 255}}) {
        Picture picture = greys({{level, level, level, level}});
        ASSERT_EQ(sketch3(tvkSketchPoster, &quarters())(&picture, nullptr, nullptr), tvkOk);
        EXPECT_EQ(colourAt(picture, 0, 0)[0], expected) << level;
    }
}

// Keeps all results so far and compares each new one with them, which catches two numbers that
// lead to the same look as well as a look that does nothing.
TEST(Looks, AllDifferAndRefuseOtherNumbers)
{
    Picture source;
    paint(&source, tvkTypeRgb, 16, 8);
    std::vector<Picture> seen = {source};
    // The name needs its leading colons because testing::Test has a member Run that would be found
    // first inside a test body.
    const auto tryLook = [&](const ::Run& look, bool exists) {
        Picture picture = source;
        EXPECT_EQ(look(&picture, nullptr, nullptr), exists ? tvkOk : tvkUnsuitable);
        const auto isSame = [&](const Picture& other) { return exactDifference(other, picture).empty(); };
        // The source is the first picture in the list. An existing look must therefore match
        // nothing in it, while a refused number must match something, namely the source it was
        // meant to leave alone.
        EXPECT_EQ(std::any_of(seen.begin(), seen.end(), isSame), !exists);
        seen.push_back(picture);
    };
    // The range goes one step past both ends of 0 to 20. The second family has a gap: look / 5 is
    // 1 for 5 to 9, so only 0 to 4 and 10 to 14 are expected to work. The test for look >= 0 is
    // still needed, as -1 / 5 is 0.
    for (int look = -1; look <= 21; ++look) {
        SCOPED_TRACE(look);
        tryLook(inPlace(tvkEffect2, look), look >= 0 && look <= 20);
        tryLook(inPlace(tvkEffect3, look, 80), look >= 0 && look < 15 && look / 5 != 1);
    }
}

// Uses a table that swaps the channels instead of one that changes nothing, so that a mix-up of
// the axes cannot go unnoticed. Red, green, blue become green, blue, red, and the alpha of 90 must
// stay.
TEST(Clut, InterpolatesAllChannelsInBothLayouts)
{
    Numbers ramp(1), turned(1);
    for (int level = 0; level < 256; ++level) {
        ramp[0].insert(ramp[0].end(), {level, level * 7 % 256, 255 - level, 90});
        turned[0].insert(turned[0].end(), {level * 7 % 256, 255 - level, level, 90});
    }
    for (const tvkClutLayout layout : {tvkClutHald, tvkClutTiles}) {
        Picture table, picture(tvkTypeRgba, ramp);
        ASSERT_TRUE(tvkAllock(&table, tvkTypeRgb, 4, 512, 512));
        // The 512 x 512 pixels hold 64 x 64 x 64 cells, with red running fastest, then green, then
        // blue.
        for (int cell = 0; cell < 512 * 512; ++cell) {
            const int r = cell % 64, g = cell / 64 % 64, b = cell / 4096;
            // One layout stores the cells one after another. The other has 8 x 8 tiles of 64 x 64
            // pixels, one for each blue step: blue 9 lies in the second tile of the second row, at
            // r + 64 + 512 * (g + 64).
            const int place = layout == tvkClutHald ? cell : r + 64 * (b % 8) + 512 * (g + 64 * (b / 8));
            const int levels[] = {g, b, r};
            // Adding 31 rounds to the nearest level. Indexing Data by place alone relies on rows
            // of 3 * 512 bytes without padding.
            for (int i = 0; i < 3; ++i)
                table.Data[3 * place + i] = uint8_t((levels[i] * 255 + 31) / 63);
        }
        ASSERT_EQ(tvkApplyClut(&picture, nullptr, &table, layout, 100), tvkOk);
        // Level 100 falls at 24.7 on an axis of 64 steps, between the entries 97 and 101, so an
        // exact match needs interpolation.
        EXPECT_EQ(exactDifference(Picture(tvkTypeRgba, turned), picture), "");
    }
}

}  // namespace
