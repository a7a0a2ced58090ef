/*
 * Casts a shadow from a painted picture of each of four types and probes single pixels of the
 * result. The first call lets the picture grow, the second keeps its size, and the last asks for
 * too much in place and has to be refused.
 */
#include <gtest/gtest.h>

#include "libtvk/api/effect.h"
#include "tests/support/picture.h"

namespace {

TEST(DropShadow, FallsToTheLowerRight)
{
    for (const int type : {tvkTypeGrey, tvkTypePalette, tvkTypeRgb, tvkTypeArgb}) {
        SCOPED_TRACE(type);
        Picture source, grown, kept;
        paint(&source, type, 100, 64);
        ASSERT_EQ(tvkDropShadow(&source, &grown, nullptr, 2, 5, false), tvkOk);
        // Ten pixels are added on each side, so the source starts at 10, 10.
        ASSERT_EQ(std::make_pair(grown.Width, grown.Height), std::make_pair(120, 84));
        EXPECT_EQ(colourAt(grown, 10 + 99, 10 + 63), colourAt(source, 99, 63));
        EXPECT_EQ(colourAt(grown, 9, 40), (Colour{255, 255, 255, 255}));
        // The first column to the right of the picture and the first row below it, where the
        // shadow is darkest.
        for (const Colour& shadow : {colourAt(grown, 110, 40), colourAt(grown, 60, 74)}) {
            EXPECT_LT(shadow[0], 40);
            // The shadow must be neutral and opaque in each type, also where it needs palette
            // entries.
            EXPECT_EQ(shadow, (Colour{shadow[0], shadow[0], shadow[0], 255}));
        }
        // Near the outer edge it has almost faded to white.
        EXPECT_GT(colourAt(grown, 118, 40)[0], 200);

        ASSERT_EQ(tvkDropShadow(&source, &kept, nullptr, 2, 5, true), tvkOk);
        EXPECT_EQ(std::make_pair(kept.Width, kept.Height), std::make_pair(100, 64));
        EXPECT_EQ(tvkDropShadow(&source, nullptr, nullptr, 2, 30, true), tvkUnsuitable);
    }
}

}  // namespace
