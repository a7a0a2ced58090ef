// The actions that move and regroup pixels.
#include <gtest/gtest.h>

#include "tests/app/actions/cases.h"

namespace {

// Supplies panel and command line rows for actions that move pixels, then checks Offset pixel by
// pixel. The first table is empty, as no action here needs special parameters for the generic
// tests. Some rows pin down the panel's limits: horz=7000 comes back as 6000 and method=7 as 0.
const ActionCases cases({},
                        {
                            {"Crystallize", "", "method=0 scale=1 random=0 edge=0 fade=false"},
                            {"De-interlace", "eliminate=1 new_fields=2", "eliminate=1 new_fields=2"},
                            {"De-interlace", "eliminate=3 new_fields=1", "eliminate=0 new_fields=0"},
                            {"Offset", "horz=7000 method=7", "vert=0 horz=6000 color=#ffffff method=0"},
                        },
                        {
                            {"Waves", "value1=50 value2=90 value3=10.5", "-waves 50 90 10.5"},
                            {"De-interlace", "", "-deinter odd int"},
                            {"De-interlace", "eliminate=1 new_fields=2", "-deinter even dup"},
                            {"Pointillize", "", "-point 3"},
                            {"Oil painting 2", "value=5", ""},
                        });

TEST(Offset, MovesUpAndFillsWithTheVeryColour)
{
    // One step right and up takes the 3 from bottom left to top right. The other three pixels
    // leave the picture, and white fills the gap.
    Picture picture(tvkTypeGrey, {{1, 2}, {3, 4}});
    EXPECT_TRUE(runAction("Offset", "horz=1 vert=1 method=0 color=white", &picture));
    EXPECT_EQ(exactDifference(Picture(tvkTypeGrey, {{255, 3}, {255, 255}}), picture), "");
    // Red is not a grey level, so the grey picture must turn into a colour one here.
    EXPECT_TRUE(runAction("Offset", "horz=1 method=0 color=red", &picture));
    EXPECT_EQ(colourAt(picture, 0, 0), (Colour{255, 0, 0, 255}));
}

}  // namespace
