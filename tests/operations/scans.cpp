// Cutting away background, straightening and comparing.
#include <gtest/gtest.h>

#include <cstring>

#include "libtvk/api/compose.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "tests/operations/cases.h"

namespace {

// Checks cropping, hiding colours, straightening and comparing, first with rows of exact small
// pictures and then with drawn pages. The crop helpers bind a key colour, a tolerance and the
// sides to cut. For straightening, ruledPage draws sloping lines, the operation turns the page,
// and fullLines counts the rows that have become dark from side to side.
typedef std::array<unsigned char, 4> Key;
const Key white = {255, 255, 255, 255}, black = {0, 0, 0, 255}, nothing = {};

// The key is captured by value, so key.data() stays valid for as long as the Run exists.
Run trim(Key key, int tolerance = 0, unsigned sides = tvkAllSides)
{
    return [=](auto from, auto to, auto) { return tvkAutoCropEx(from, to, key.data(), tolerance, sides); };
}

const Run zealous = [](auto from, auto to, auto) { return tvkZealousCrop(from, to, nullptr, 0); };
const Run deskew = [](auto... pictures) { return tvkDeskew2(pictures..., white.data(), 0.4, false); };
const Run hideBlack = [](auto from, auto to, auto) { return tvkHideColor(from, to, black.data(), 10); };
const Run clear = [](auto from, auto to, auto) { return tvkClearTransparentPixels(from, to); };

// Two marks with blank rows and columns around and between them. Cropping keeps the box from 7 to
// 9, which is 3 x 3, while the zealous crop also drops the blanks between and leaves 2 x 2.
const Picture spots(tvkTypeGrey, {{0, 0, 0, 0, 0}, {0, 0, 0, 7, 0}, {0, 0, 0, 0, 0}, {0, 9, 0, 0, 0}});
const Numbers shades = {{255, 0, 0}, {255, 255, 255}, {250, 250, 250}};

// Several examples sit right at a tolerance of 10. Cropping measures the distance through all
// channels and includes the limit: 6, 8, 0 lies at exactly 10 from black and goes, 6, 8, 1 lies
// just beyond and stays. Hiding excludes it: 9 becomes transparent and 10 stays. Palette pixels
// are judged by their colours, so indices 1 and 2, near white, go and the red of index 0 remains.
const OperationRows rows(
    {{"automatic crop", trim(black, 30)},
     {"zealous crop", zealous},
     {"deskew", deskew},
     {"hide a colour", hideBlack, Pointwise},
     {"clear transparent pixels", clear, Pointwise, ~tvkAlphaTypes, tvkUnsuitable}},
    {{"crop all sides", trim(black), spots, Picture(tvkTypeGrey, {{0, 0, 7}, {0, 0, 0}, {9, 0, 0}})},
     {"crop two sides, near greys too", trim(black, 7, tvkSideTop | tvkSideRight), spots,
      Picture(tvkTypeGrey, {{0, 9}})},
     {"crop the side that is seen", trim(black, 0, tvkSideTop),
      bottomUp(Picture(tvkTypeGrey, {{0}, {5}, {0}})), bottomUp(Picture(tvkTypeGrey, {{0}, {5}}))},
     {"crop one side of bits", trim(white, 0, tvkSideLeft), Picture(tvkTypeBit, {{1, 0, 1}}),
      Picture(tvkTypeBit, {{0, 1}})},
     {"crop to the tolerance", trim(black, 10), Picture(tvkTypeBgr, {{6, 8, 0, 6, 8, 1}}),
      Picture(tvkTypeBgr, {{6, 8, 1}})},
     {"crop a palette by its colours", trim({254, 254, 254, 255}, 10),
      Picture(tvkTypePalette, {{1, 0, 2}}).colours(shades), Picture(tvkTypePalette, {{0}}).colours(shades)},
     {"crop what is transparent", trim(nothing),
      Picture(tvkTypeArgb, {{0, 9, 9, 9, 255, 0, 0, 0, 0, 0, 0, 0}}), Picture(tvkTypeArgb, {{255, 0, 0, 0}})},
     {"a blank page stays", trim(black, 9, tvkSideTop), spots, spots},
     {"zealous crop", zealous, spots, Picture(tvkTypeGrey, {{0, 7}, {9, 0}})},
     {"zealous crop of a blank page", zealous, Picture(tvkTypeGrey, {{4, 4}}),
      Picture(tvkTypeGrey, {{4, 4}})},
     {"hide a colour", hideBlack, Picture(tvkTypeBgr, {{9, 0, 0, 10, 0, 0}}),
      Picture(tvkTypeRgba, {{0, 0, 9, 0, 0, 0, 10, 255}})},
     {"clear transparent pixels", clear, Picture(tvkTypeArgb, {{0, 200, 10, 10, 1, 200, 10, 0}}),
      Picture(tvkTypeArgb, {{0, 0, 0, 0, 1, 200, 10, 0}})}});

// Lines of 400 pixels that fall by so many.
Picture ruledPage(int fall, short conversion, bool isBottomUp = false)
{
    // Draws six lines, each five pixels thick. With a fall of -30 the last pixel of a line lies
    // 399 * 30 / 400 = 29 rows higher than its first.
    Picture page(tvkTypeGrey, Numbers(200, std::vector<int>(400, 255)));
    for (int top = 40; top < 160; top += 20)
        for (int x = 0; x < 400; ++x)
            for (int y = top + x * fall / 400, end = y + 5; y < end; ++y)
                tvkRow(&page, isBottomUp ? 199 - y : y)[x] = 0;
    tvkConvert(&page, nullptr, conversion, tvkDitherNone);
    // The rows were written mirrored for this origin, so the page looks the same either way.
    page.Origin = isBottomUp ? OriginBottom : 0;
    return page;
}

int fullLines(const Picture& page)
{
    int count = 0;
    for (int y = 0; y < page.Height; ++y) {
        int dark = 0;
        for (int x = 0; x < page.Width; ++x)
            dark += colourAt(page, x, y)[1] < 128;
        // Up to nine of the 400 pixels may be missing, which allows for ends lost in turning.
        count += dark > 390;
    }
    return count;
}

TEST(Deskew, MakesLinesLevel)
{
    for (const short conversion : {tvkToBits, tvkToGrey, tvkToPalette8, tvkToRgb, tvkToArgb})
        for (const int fall : {-30, 6}) {  // the second is less than a degree
            SCOPED_TRACE(std::to_string(conversion) + ", " + std::to_string(fall));
            Picture page = ruledPage(fall, conversion, fall > 0);
            // Even the gentle fall of 6 spreads each line over so many rows that no row is dark
            // for more than 334 pixels.
            ASSERT_EQ(fullLines(page), 0);
            ASSERT_EQ(deskew(&page, nullptr, nullptr), tvkOk);
            // Each of the six lines is five pixels thick, and at least three rows of each, 18 in
            // all, must come out level.
            EXPECT_GE(fullLines(page), 6 * 3);
            EXPECT_EQ(colourAt(page, 0, 0), (Colour{255, 255, 255, 255}));
        }
    Picture page = ruledPage(20, tvkToGrey);
    ASSERT_EQ(tvkDeskew(&page, nullptr, nullptr, white.data()), tvkOk);
    EXPECT_GE(fullLines(page), 6 * 3);
}

TEST(Deskew, FillsTheCornersWithTheColourInEveryTypeOfPicture)
{
    const Key red = {255, 0, 0, 255};
    for (const short conversion : {tvkToBits, tvkToGrey, tvkToPalette8, tvkToRgb})
        for (const bool smooth : {false, true}) {
            Picture page = ruledPage(-30, conversion);
            ASSERT_EQ(tvkDeskew2(&page, nullptr, nullptr, red.data(), 0.4, smooth), tvkOk);
            // Red is not in any of these pages, so a bit or grey page must also end up in a form
            // that can show it.
            EXPECT_EQ(colourAt(page, 0, 0), (Colour{255, 0, 0, 255})) << conversion << smooth;
        }
}

TEST(Deskew, LeavesAPageWithoutLines)
{
    Picture speck(tvkTypeGrey, Numbers(60, std::vector<int>(90, 255))), result;
    // A single dark pixel gives no direction to straighten by, so the result must equal the
    // source.
    tvkRow(&speck, 30)[40] = 0;
    ASSERT_EQ(deskew(&speck, &result, nullptr), tvkOk);
    EXPECT_EQ(exactDifference(speck, result), "");
}

TEST(Compare, CountsAndShowsDifferences)
{
    Picture first(tvkTypeBgra, {{0, 0, 255, 9, 1, 2, 3, 4, 5, 5, 5, 5}});
    Picture second(tvkTypeBgra, {{0, 0, 255, 9, 0, 2, 3, 0, 0, 5, 0, 5}}), shown,
        small(tvkTypeBgra, {{0, 0, 0, 0}});
    std::array<int, 5> counters;
    ASSERT_EQ(tvkCompare(&first, &second, &shown, counters.data(), tvkCompareFaded), tvkOk);
    // The counters are differing values in red, green, blue and alpha, then differing pixels. Blue
    // differs in two pixels, red and alpha in one each, green in none.
    EXPECT_EQ(counters, (std::array{1, 0, 2, 1, 2}));
    // The equal pixel is faded towards white, from 0, 0, 255 to 216, 216, 255, and the two that
    // differ become opaque red.
    EXPECT_EQ(
        exactDifference(Picture(tvkTypeBgra, {{216, 216, 255, 255, 0, 0, 255, 255, 0, 0, 255, 255}}), shown),
        "");
    EXPECT_EQ(tvkCompare(&first, &small, &shown, counters.data(), tvkCompareOnBlack), tvkUnsuitable);
}

}  // namespace
