// The filters, and added noise.
#include <gtest/gtest.h>

#include <QRect>

#include "tests/app/actions/cases.h"

namespace {

// Supplies panel and command line rows for the filters and added noise, then checks two things
// that need pixels: that processRect leaves the rest of the picture alone, and that Resize can
// average light instead of levels. The limit of a noise value depends on its type: 30 stays with
// type=1 but becomes 10 with type=0.
const ActionCases cases({},
                        {
                            {"Unsharp Mask", "radius=200 amount=25 threshold=0.29",
                             "radius=100 amount=25 threshold=0.29"},
                            {"Gaussian blur", "size=11", "size=11"},
                            {"Gaussian blur", "size=4", "size=3"},
                            {"Add noise", "", "type=0 value=0.1"},
                            {"Add noise", "type=1 value=30", "type=1 value=30"},
                            {"Add noise", "type=0 value=30", "type=0 value=10"},
                            {"Add noise", "type=2 value=0.03", "type=2 value=0.03"},
                        },
                        {
                            {"Reduce noise", "", "-noise reduce"},
                            {"Sharpen", "value=50", "-sharpen 50"},
                            {"Unsharp Mask", "", "-unsharp 3 0.5 0"},
                            {"Median cross", "", "-medianc 3"},
                            {"Edge detect", "type=2", "-edgedetect heavy"},
                            {"Edge detect", "type=5", "-edgedetect light"},
                            {"Add noise", "type=3 value=1.5", "-noise uniform 1.5"},
                            {"Add noise", "type=-1", "-noise gaussian 0.1"},
                        });

TEST(Filters, StayInsideTheirRectangle)
{
    for (const char* const name : {"Blur", "Unsharp Mask", "Edge detect", "Maximum", "Add noise"}) {
        // Neighbours differ because a blur or a sharpening would return a flat row unchanged, and
        // the test could not tell that it ran.
        const Picture source(tvkTypeGrey, {{100, 140, 100, 140, 100, 140}});
        Picture picture = source;
        // processRect is called directly, so the defaults that runAction would add have to be
        // filled in here.
        const ProcessBase& action = actionNamed(name);
        EXPECT_TRUE(
            action.processRect("x.jpg", &picture, {0, 0, 3, 1}, action.withDefaults({}), {1, "x.jpg"}));
        // The rectangle covers the first three bytes, one for each grey pixel; the next three must
        // stay.
        EXPECT_FALSE(std::equal(source.Data, source.Data + 3, picture.Data)) << name;
        EXPECT_TRUE(std::equal(source.Data + 3, source.Data + 6, picture.Data + 3)) << name;
    }
}

TEST(Resize, KeepsDarkLevelsInLinearLight)
{
    // Averaging two equal pixels must return the same level, which takes more than 8 bits for the
    // linear values: with gamma 2.2, level 14 becomes 255 * (14 / 255)^2.2 = 0.43, which would be
    // rounded to 0.
    for (const int level : {0, 1, 2, 14, 128, 255}) {
        Picture flat(tvkTypeRgba, {{level, 0, 255, 90, level, 0, 255, 90}});
        EXPECT_TRUE(runAction("Resize", "width=1 height=1 ratio=0 resample=7 gamma_correct=1", &flat));
        EXPECT_EQ(colourAt(flat, 0, 0), (Colour{level, 0, 255, 90}));
    }
    Picture lines(tvkTypeBit, {{0, 1}});
    EXPECT_TRUE(runAction("Resize", "width=1 height=1 ratio=0 resample=1 gamma_correct=1", &lines));
    // Half the light of white is 255 * 0.5^(1 / 2.2) = 186, whereas the mean of the two levels
    // would be 128.
    EXPECT_EQ(colourAt(lines, 0, 0)[0], 186);
}

}  // namespace
