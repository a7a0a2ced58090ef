// What actions make of a picture's size, and how they are written on a command line.
#include <gtest/gtest.h>

#include "tests/app/actions/cases.h"
#include "tests/support/picture.h"

namespace {

struct Case {
    const char* action;
    const char* params;  // as scripts hold them
    int width, height;
    int newWidth, newHeight;
    const char* commandLine;
};

void PrintTo(const Case& row, std::ostream* out)
{
    *out << row.action << ' ' << row.params << ", " << row.width << " x " << row.height;
}

const Case cases[] = {
    {"Resize", "width=800 height=800 ratio=true", 4000, 3000, 800, 600,
     "-ratio -rtype quick -resize 800 800 "},
    {"Resize", "width=800 height=800 ratio=true mode=4 resample=7", 4000, 3000, 1067, 800, ""},
    {"Resize", "width=800 height=800 ratio=true resample=7", 3000, 4000, 600, 800,
     "-ratio -rtype lanczos -resize 800 800 "},
    {"Resize", "width=10 height=150 mode=6", 400, 300, 200, 150, ""},
    {"Resize", "width=800 height=0 ratio=1", 10000, 5, 800, 1, "-ratio -rtype quick -resize 800 0 "},
    {"Resize", "width=0 height=500", 400, 300, 400, 500, "-rtype quick -resize 0 500 "},
    {"Resize", "width=800 height=600 enlarge=1", 640, 480, 640, 480,
     "-rtype quick -rflag decr -resize 800 600 "},
    {"Resize", "width=800 height=600 orientation=true", 600, 900, 600, 800,
     "-rtype quick -rflag orient -resize 800 600 "},
    {"Resize", "width=800 height=600 ratio=true mode=4 orientation=true", 1200, 1800, 600, 900, ""},
    {"Resize", "width=1000 mode=1", 3000, 4000, 750, 1000, "-rtype quick -resize longest 1000 "},
    {"Resize", "width=50 mode=1 unit=1 orientation=true", 300, 400, 150, 200,
     "-rtype quick -rflag orient -resize longest 50% "},
    {"Resize", "width=50 height=50 unit=1", 101, 300, 51, 150, "-rtype quick -resize 50% 50% "},
    {"Resize", "width=10 height=50 unit=3 mode=5", 500, 500, 283, 283, ""},
    {"Resize", "sizeM=2.0 mode=3 width=0 height=0", 4000, 3000, 1632, 1224, ""},
    {"Canvas resize", "width=-100 height=-100 relative=1", 800, 600, 700, 500,
     "-canvas '#-100' '#-100' top-left -bgcolor 0 0 0"},
    {"Canvas resize", "width2=150 height2=150 unit=1 position=4 color=#ff8000", 200, 100, 300, 150,
     "-canvas 150% 150% center -bgcolor 255 128 0"},
    {"Canvas resize", "mode=1", 200, 100, 200, 200, ""},
    {"Crop", "method=1 value_1=10 value_2=20 value_3=30 value_4=40", 800, 600, 730, 570, ""},
    {"Crop", "value_1=10 value_2=20 value_3=30 value_4=40", 800, 600, 30, 40, "-crop 10 20 30 40"},
    {"Set DPI", "x=300 y=300 keep=true", 72, 54, 300, 225, "-dpi 300"},
    {"Set DPI", "x=300 y=300", 72, 54, 72, 54, "-dpi 300"},
    {"Rotate", "angle=180 crop=true", 400, 300, 400, 300, "-rotate 180"},
    {"Rotate", "angle=-90 crop=true", 401, 300, 300, 401, "-rotate -90"},
    {"Rotate", "angle=-30 crop=true smooth=true", 400, 300, 260, 195, "-rotate_flag smooth -rotate -30"},
    {"Rotate", "angle=89.9 crop=true", 400, 300, 299, 224, "-rotate 89.9"},
    {"Rotate", "angle=90 orient=2", 300, 400, 300, 400, "-rotate 90"},
    {"Mirror", "method=1", 40, 30, 40, 30, "-xflip"},
};

const std::vector<Filling> fillings = {
    {"Resize", "",
     "mode=0 width=0 height=0 unit=0 ratio=false orientation=false enlarge=0 resample=0 gamma_correct=false"},
    {"Resize",
     "mode=x width=x height=-5 unit=9 ratio=0 orientation=False enlarge=7 resample=99 gamma_correct=yes",
     "mode=0 width=0 height=0 unit=0 ratio=false orientation=false enlarge=0 resample=0 gamma_correct=true"},
    {"Resize", "mode=4 width=50.5 height=900 unit=1 resample=10",
     "mode=4 width=50.5 height=800 unit=1 ratio=false orientation=false enlarge=0 resample=10 "
     "gamma_correct=false"},
    {"Resize", "mode=3 width=5 height=5 sizeM=2.5 ratio=true",
     "mode=3 width=5 height=0 sizeM=2.5 unit=0 ratio=true orientation=false enlarge=0 resample=0 "
     "gamma_correct=false"},
    {"Resize", "mode=1 width=12.5 unit=3",
     "mode=1 width=12.5 height=0 unit=3 ratio=false orientation=false enlarge=0 resample=0 "
     "gamma_correct=false"},
    {"Crop", "", "method=0 value_1=0 value_2=0 value_3=0 value_4=0"},
    {"Crop", "method=0 value_4=120000", "method=0 value_1=0 value_2=0 value_3=0 value_4=99999"},
    {"Crop", "method=7 value_1=10 value_2=20 value_3=30 value_4=12000",
     "method=1 value_1=10 value_2=20 value_3=30 value_4=9999"},
    {"Rotate", "byexif=1 angle=270 color=#80ff0000 orient=2",
     "byexif=true angle=180 smooth=false crop=false color=#80ff0000 orient=2"},
    {"Rotate", "color=nocolour orient=-1",
     "byexif=false angle=0 smooth=false crop=false color=#ffffff orient=0"},
    {"Set DPI", "x=12000 y=-5 keep=true", "x=9999 y=0 keep=true"},
    {"Mirror", "", "method=0"},
    {"Mirror", "method=-1", "method=1"},
    {"Canvas resize", "width=-40 height=20 relative=true color=#80102030 alpha=128 position=4",
     "mode=0 width=-40 height=20 width2=0 height2=0 width3=0 height3=0 unit=0 relative=true ratio=false "
     "orientation=false color=#102030 colorFlag=false colorAt=0 alpha=128 position=4"},
};

const ActionCases rows({{"Canvas resize", "width=50 height=40"},
                        {"Crop", "value_1=5 value_2=5 value_3=20 value_4=10"},
                        {"Resize", "width=20 height=20"},
                        {"Set DPI", "x=72 y=96", Resolution}},
                       fillings);

class Actions : public testing::TestWithParam<Case> {};

TEST_P(Actions, GiveTheSize)
{
    const Case& row = GetParam();
    const ProcessBase* const action = &actionNamed(row.action);
    const ParamList params = parseParams(row.params);
    EXPECT_EQ(action->commandLine(params).toStdString(), row.commandLine);

    TVK_BITMAP bitmap;
    ASSERT_TRUE(tvkAllock(&bitmap, tvkTypeGrey, 4, row.width, row.height));
    EXPECT_TRUE(action->process("x.jpg", &bitmap, params, {1, "x.jpg"}));
    EXPECT_EQ(std::make_pair(bitmap.Width, bitmap.Height), std::make_pair(row.newWidth, row.newHeight));
    tvkFree(&bitmap);

    if (!action->changesSize())
        return;
    TVK_FILEINFO info = {};
    info.Width = row.width;
    info.Height = row.height;
    action->updateFileInfo(info, params);
    EXPECT_EQ(std::make_pair(info.Width, info.Height), std::make_pair(row.newWidth, row.newHeight));
}

INSTANTIATE_TEST_SUITE_P(, Actions, testing::ValuesIn(cases));

TEST(Backgrounds, HaveTheChosenColourInEveryTypeOfPicture)
{
    const Numbers page(6, std::vector<int>(6));
    const Numbers blackAndBlue = {{0, 0, 0}, {0, 0, 255}}, withRed = {{0, 0, 0}, {250, 9, 9}, {255, 0, 0}};
    const struct {
        Picture picture;
        int type;  // of the result
    } pictures[] = {
        {Picture(tvkTypeBgr, Numbers(6, std::vector<int>(18))), tvkTypeBgr},
        {Picture(tvkTypeBit, page), tvkTypeRgb},
        {Picture(tvkTypeGrey, page), tvkTypeRgb},
        {Picture(tvkTypePalette, page).colours(blackAndBlue), tvkTypeRgb},
        {Picture(tvkTypePalette, page).colours(withRed), tvkTypePalette},
    };
    for (const auto& [action, params] :
         {std::pair("Rotate", "angle=45 color=#ff0000"),
          std::pair("Canvas resize", "width=9 height=9 position=8 color=#ff0000 alpha=255")}) {
        for (const auto& [source, type] : pictures) {
            Picture picture = source;
            ASSERT_TRUE(actionNamed(action).process("x.jpg", &picture, parseParams(params), {1, "x.jpg"}));
            EXPECT_EQ(colourAt(picture, 0, 0), (Colour{255, 0, 0, 255})) << action << source.Type;
            EXPECT_EQ(picture.Type, type) << action << source.Type;
        }
    }
}

TEST(Backgrounds, CanBeTransparentAroundAnOpaquePicture)
{
    for (const int type : {tvkTypeBit, tvkTypeGrey, tvkTypeRgb}) {
        Picture picture;
        ASSERT_TRUE(tvkAllock(&picture, type, 1, 2, 1));
        ASSERT_TRUE(runAction("Canvas resize", "width=3 height=1 color=#ff0000 alpha=0", &picture));
        EXPECT_EQ(colourAt(picture, 0, 0)[3], 255) << type;
        EXPECT_EQ(colourAt(picture, 2, 0)[3], 0) << type;
    }
}

TEST(Backgrounds, AreTheCornersPixelInPicturesOfEveryType)
{
    const Numbers colours = {{9, 9, 9}, {0, 0, 255}, {9, 9, 9}};
    const Picture pictures[] = {
        Picture(tvkTypeBit, {{0, 1}}),
        Picture(tvkTypeGrey, {{9, 200}}),
        Picture(tvkTypeGrey, {{0, 1}}).used(8),
        Picture(tvkTypeGrey, {{0, 1}}).transparent(1),
        Picture(tvkTypePalette, {{0, 1}}).colours(colours),
        Picture(tvkTypePalette, {{0, 2}}).colours(colours).transparent(0),
        Picture(tvkTypePalette, {{0, 2}}).colours(colours).transparent(2),
        Picture(tvkTypeBgr, {{1, 2, 3, 4, 5, 6}}),
        Picture(tvkTypeRgba, {{1, 2, 3, 4, 5, 6, 7, 8}}),
    };
    for (const Picture& source : pictures) {
        Picture picture = source;
        ASSERT_TRUE(
            runAction("Canvas resize", "width=4 height=2 position=0 colorFlag=true colorAt=1", &picture));
        EXPECT_EQ(picture.Type, source.Type);
        EXPECT_EQ(colourAt(picture, 3, 1), colourAt(source, 1, 0)) << source.Type;
        EXPECT_EQ(colourAt(picture, 0, 0), colourAt(source, 0, 0)) << source.Type;
    }
}

TEST(Rotate, TurnsByPartsOfADegree)
{
    Picture picture(tvkTypeGrey, Numbers(40, std::vector<int>(400, 255)));
    ASSERT_TRUE(actionNamed("Rotate").process("x.jpg", &picture, parseParams("angle=0.8 color=#000000"),
                                              {1, "x.jpg"}));
    EXPECT_EQ(picture.Height, 46);
}

}  // namespace
