// Actions that change the type of the pixels, or look for one colour.
#include <gtest/gtest.h>

#include "tests/app/actions/cases.h"

namespace {

// Before the tests run, hands the generic action tests three tables: parameters with which an
// action has an effect, parameters before and after a pass through the panel, and command line
// texts. Values that a panel does not offer are expected to come back changed, for instance
// tolerance=500 as 100. The test below calls runAction itself and compares whole pictures, because
// the generic tests cannot know the exact pixels.
const ActionCases cases(
    {{"Change color depth", "", Transparency},
     {"Replace color", "src_color=gray tolerance=100"},
     {"Transparent color", "color=navy tolerance=100"},
     {"Automatic crop", "color=#008078 tolerance=160", Transparency},
     {"Zealous crop", "color=#008078 tolerance=160", Transparency}},
    {{"Change color depth", "method=2 dither=5 ncompo=4 back_color=none",
      "method=2 dither=1 ncompo=4 alpha=0 replace_alpha=false back_color=#ffffff"},
     {"Change color depth", "method=7 dither=1",
      "method=3 dither=-1 ncompo=-1 alpha=0 replace_alpha=false back_color=#ffffff"},
     {"Replace color", "src_color=#102030 dst_color=none tolerance=500",
      "src_color=#102030 dst_color=#ffffff tolerance=100"},
     {"Automatic crop", "position=3", "method=0 position=3 color=#ffffff tolerance=0 direction=15"},
     {"Zealous crop", "method=4 direction=9", "method=1 position=0 color=#ffffff tolerance=0 direction=9"}},
    {{"Change color depth", "method=0 dither=5", "-binary floyd"},
     {"Change color depth", "method=2 dither=1 ncompo=16", "-dither -grey 16"},
     {"Change color depth", "method=1 dither=0 ncompo=256", "-colors 256"},
     {"Change color depth", "method=4", ""},
     {"Replace color", "src_color=#010203", "-replace_ex 1 2 3 255 255 255 0"},
     {"Automatic crop", "tolerance=4", "-autocrop 4 255 255 255"},
     {"Automatic crop", "method=0", ""}});

// Parameters that a row omits come from the panel, so the results also depend on its defaults,
// such as a white back_color.
TEST(ColourActions, GiveExactlyWhatIsExpected)
{
    // Two black pixels, the first fully transparent. On the default white background they become
    // white and black, hence 1, 0 as bits and 3, 0 in four greys. alpha=9 has no effect on them
    // unless replace_alpha is set.
    const Picture veiled(tvkTypeRgba, {{0, 0, 0, 0, 0, 0, 0, 255}});
    // Entry 0 is transparent, so only its pixel takes back_color. At tolerance 5 its 1, 2, 3
    // counts as the default black and is replaced, keeping alpha 0, while 4, 5, 6 is too far off.
    const Picture indexed = Picture(tvkTypePalette, {{0, 1}}).colours({{1, 2, 3}, {4, 5, 6}}).transparent(0);
    const struct {
        const char *action, *params;
        Picture source, expected;
    } rows[] = {
        {"Change color depth", "method=0 dither=0", veiled, Picture(tvkTypeBit, {{1, 0}})},
        {"Change color depth", "method=2 dither=0 ncompo=4", veiled, Picture(tvkTypeGrey, {{3, 0}}).used(4)},
        {"Change color depth", "back_color=red", indexed, Picture(tvkTypeRgb, {{255, 0, 0, 4, 5, 6}})},
        {"Change color depth", "method=4 alpha=9", indexed,
         Picture(tvkTypeRgba, {{1, 2, 3, 0, 4, 5, 6, 255}})},
        {"Change color depth", "method=4 alpha=9", veiled, veiled},
        {"Change color depth", "method=4 alpha=9 replace_alpha=1", veiled,
         Picture(tvkTypeRgba, {{0, 0, 0, 9, 0, 0, 0, 9}})},
        {"Replace color", "dst_color=red", Picture(tvkTypeBit, {{0, 1}}),
         Picture(tvkTypeRgb, {{255, 0, 0, 255, 255, 255}})},
        {"Replace color", "tolerance=5", indexed, Picture(tvkTypeRgba, {{255, 255, 255, 0, 4, 5, 6, 255}})},
        {"Automatic crop", "method=0", veiled, Picture(tvkTypeRgba, {{0, 0, 0, 255}})},
        {"Automatic crop", "method=0 position=3", Picture(tvkTypeGrey, {{2, 3}}).used(4),
         Picture(tvkTypeGrey, {{2}}).used(4)},
    };
    for (const auto& row : rows) {
        // The action works in place, so it gets a copy of the constant row.
        Picture picture = row.source;
        EXPECT_TRUE(runAction(row.action, row.params, &picture)) << row.params;
        EXPECT_EQ(exactDifference(row.expected, picture), "") << row.action << ' ' << row.params;
    }
}

}  // namespace
