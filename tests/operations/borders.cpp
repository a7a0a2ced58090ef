// Frames and prints.
#include <gtest/gtest.h>

#include "libtvk/api/border.h"
#include "tests/operations/cases.h"

namespace {

const unsigned char white[4] = {255, 255, 255, 255}, red[4] = {255, 0, 0, 255};

// The bevel passes its three pointers on as a pack, the rectangle included, and adds colour and
// width behind them.
const OperationRows rows({
    {"bevel", [](auto... pictures) { return tvk3DButton(pictures..., red, 5); }, TakesRectangle, tvkTypeBit},
    {"frames", whole(tvkButton, 2, red, -1, red, 1, white, 0, 0)},
    {"instant print", whole(tvkPolaroid, true, false, 1.0), 0, tvkTypeBit, tvkUnsuitable},
    {"spread", whole(tvkPhotoSpread, 3, 30)},
});

// Each pixel is 100, so a level of 100 in the tests below means that the picture shows through
// unchanged.
Picture grey(int width, int height)
{
    return Picture(tvkTypeGrey, Numbers(size_t(height), std::vector<int>(size_t(width), 100)));
}

TEST(Bevel, HasFourBandsThatMeetOnTheDiagonals)
{
    Picture picture = grey(100, 60);
    ASSERT_EQ(tvk3DButton(&picture, nullptr, nullptr, white, 10), tvkOk);
    const int left = 217, right = 99, top = 186, bottom = 43;
    // The pairs sit on both sides of a border. Columns 0 to 9 are the left band and rows 50 to 59
    // the bottom one. On the upper diagonals (2, 2) still belongs to the left and (97, 2) to the
    // top; at the lower left the change comes between columns 5 and 6 of row 55.
    const int places[][3] = {{2, 2, left},  {3, 2, top},      {9, 30, left}, {10, 30, 100},
                             {89, 30, 100}, {90, 30, right},  {97, 2, top},  {98, 2, right},
                             {50, 49, 100}, {50, 50, bottom}, {5, 55, left}, {6, 55, bottom}};
    for (const auto& [x, y, level] : places)
        EXPECT_EQ(colourAt(picture, x, y)[1], level) << x << ", " << y;
}

TEST(Frames, LieInsideEachOther)
{
    Picture picture = grey(10, 5);
    ASSERT_EQ(tvkButton(&picture, nullptr, 5, red, -1, red, 3, white, 0, 0), tvkOk);
    // The frames of 5 and 3 add 8 on each side, so 10 by 5 becomes 26 by 21; the width of -1 adds
    // nothing.
    ASSERT_EQ(std::make_pair(picture.Width, picture.Height), std::make_pair(26, 21));
    for (const auto& [inset, green] : {std::pair(0, 0), {4, 0}, {5, 255}, {7, 255}, {8, 100}}) {
        EXPECT_EQ(colourAt(picture, inset, 10)[1], green) << inset;
        EXPECT_EQ(colourAt(picture, 13, 20 - inset)[1], green) << inset;
    }

    Picture indexed = Picture(tvkTypePalette, {{0, 0}}).colours({{1, 2, 3}});
    // The frame starts above the picture and reaches beyond it, so only its left side, in column
    // 1, crosses the single row. Red is not in the palette yet and must be added as entry 1.
    DrawFrame(&indexed, 1, -5, 9, 9, 1, red);
    EXPECT_EQ(exactDifference(Picture(tvkTypePalette, {{0, 1}}).colours({{1, 2, 3}, {255, 0, 0}}), indexed),
              "");
}

TEST(InstantPrint, IsNearlySquareWithAWideFoot)
{
    Picture picture = grey(300, 200);
    ASSERT_EQ(tvkPolaroid(&picture, nullptr, false, false, 1), tvkOk);
    // Column 114 below is the middle of this width, and the foot takes the rows from 210 to 279.
    EXPECT_EQ(std::make_pair(picture.Width, picture.Height), std::make_pair(228, 280));
    EXPECT_LT(colourAt(picture, 114, 209)[1], 100);
    EXPECT_EQ(colourAt(picture, 114, 210)[1], 255);
}

}  // namespace
