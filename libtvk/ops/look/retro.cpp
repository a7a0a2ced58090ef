// Looks of old films. Most are only tone tables; some prepare the picture first.
#include "libtvk/api/blend.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/look.h"
#include "libtvk/ops/frame/steps.h"
#include "libtvk/ops/look/tonetables.h"

namespace {

const ToneTables::Channels red = ToneTables::Red, green = ToneTables::Green, blue = ToneTables::Blue,
                           all = ToneTables::All;
// Passed where a call has no range of its own to set but needs the arguments that follow.
const ToneTables::Range whole;
const int numberedCurves = 9;

// A recipe can change the picture, fill the tone tables, or both. The steps on the picture take
// effect first, wherever they stand, because tvkEffect applies the tables after the recipe
// returns. This recipe is also run on a grey ramp by dosed.cpp, so its result may depend on
// nothing but the pixel's own lightness; a blur, for example, would break that.
void coldMonochrome(Steps& picture, ToneTables& tones)
{
    picture.then(tvkDesaturate, nullptr).then(tvkColorize, nullptr, 231, 0, 4);
    tones.levels(all, {86, 255}, 1.71);
    tones.levels(red, {29, 225}, 1.11).levels(green, {16, 229}, 1.03).levels(blue, {1, 255});
}

// The levels, adjustments and factors are given in working order. Several name the same channel
// again, so they should not be merged or sorted by channel.
void peach(Steps&, ToneTables& tones)
{
    tones.levels(all, {0, 236}, 1.3).levels(green, whole, 1, {37, 255}).levels(blue, whole, 1, {133, 255});
    tones.adjust(6, 20).levels(green, {13, 255}).levels(blue, {88, 255});
    tones.adjust(-6, 13).multiply({247, 218, 174});
}

void amber(Steps&, ToneTables& tones)
{
    tones.levels(all, whole, 0.77);
    tones.levels(red, {28, 255}, 1.09).levels(green, whole, 1.06).levels(blue, whole, 1.14, {45, 255});
    tones.adjust(12, 20).levels(all, {15, 243}, 1.03);
    tones.levels(red, {49, 255}, 2.35, {11, 232}).levels(green, whole, 1.14, {0, 250});
    tones.levels(blue, whole, 0.57, {56, 238}).adjust(0, 13);
    tones.levels(blue, whole, 1, {0, 241}).levels(blue, whole, 1, {14, 255}).multiply({251, 255, 235});
}

void bleached(Steps& picture, ToneTables& tones)
{
    // The copy is branched from the unchanged picture, made grey and adjusted, and then blended
    // over that picture. The tables below work on the blend.
    picture.blend(picture.branch().then(tvkDesaturate, nullptr).then(tvkAdjustHLS, nullptr, 0, 0, -30), 100,
                  tvkBlendSoftLight);
    tones.levels(all, whole, 1, {9, 255});
    tones.levels(red, whole, 1, {23, 255})
        .levels(green, whole, 1, {3, 255})
        .levels(blue, {0, 239}, 1, {12, 255});
    tones.adjust(-10, 2).levels(all, whole, 0.91, {7, 255});
    tones.levels(red, whole, 1, {9, 255})
        .levels(green, {0, 224}, 1, {3, 255})
        .levels(blue, whole, 0.94, {18, 255});
    tones.multiply({255, 247, 241});
}

// Separate curves for the channels give the cast. The lists hold pairs whose first numbers rise,
// and a new point must keep that order. A list need not begin at 0 or end at 255, as the one for
// blue shows.
void redCast(Steps&, ToneTables& tones)
{
    tones.curve(red, {0, 43, 52, 136, 107, 201, 255, 255});
    tones.curve(green, {0, 27, 54, 86, 214, 219});
    tones.curve(blue, {49, 86, 122, 100, 201, 167});
}

void pale(Steps& picture, ToneTables& tones)
{
    picture.then(tvkAdjustHLS, nullptr, 0, 0, -47);
    // Three groups of three numbers for each call; an empty group leaves its place unset. The
    // curve for all channels stands between two balances.
    tones.balance({{}, {29, 35, -11}, {}}).balance({{-46, 3, 30}, {}, {}});
    tones.curve(all, {0, 0, 98, 134, 255, 255}).balance({{-25, -25, 2}, {}, {66, 25, -26}});
}

void redShadows(Steps&, ToneTables& tones)
{
    tones.curve(red, {0, 97, 158, 147, 255, 255});
    tones.curve(green, {0, 0, 85, 65, 179, 202, 255, 255});
    tones.curve(blue, {0, 0, 178, 162});
}

void greenCast(Steps&, ToneTables& tones)
{
    tones.curve(red, {0, 35, 93, 43, 205, 184});
    tones.curve(green, {0, 0, 217, 202});
    tones.curve(blue, {18, 14, 154, 129, 252, 219});
    tones.curve(all, {0, 0, 98, 149, 255, 255});
    tones.curve(red, {0, 0, 82, 53, 192, 211, 255, 255});
    tones.curve(green, {0, 0, 73, 56, 192, 206, 255, 255});
    tones.curve(blue, {15, 21, 139, 126, 255, 226});
}

void crossed(Steps&, ToneTables& tones)
{
    // The same three curves open and close the recipe, with stronger ones between them, so a
    // change here counts twice.
    const auto cross = [&] {
        tones.curve(red, {0, 0, 139, 120, 200, 219, 255, 255});
        tones.curve(green, {0, 0, 79, 68, 193, 205, 255, 255});
        tones.curve(blue, {0, 24, 122, 116, 253, 232});
    };
    cross();
    tones.curve(all, {30, 29, 141, 114, 255, 255});
    tones.curve(red, {11, 32, 133, 111, 255, 167});
    tones.curve(green, {0, 0, 126, 127, 255, 211});
    tones.curve(blue, {24, 39, 136, 121, 212, 231});
    tones.curve(all, {20, 0, 114, 152, 255, 255});
    cross();
}

void greenShadows(Steps&, ToneTables& tones)
{
    tones.curve(red, {0, 0, 82, 44, 126, 128, 169, 212, 255, 255})
        .balance({{-12, 25, -12}, {}, {12, 12, -25}});
}

// Leaves the tone tables as they were constructed, and tvkEffect still applies them. The look
// comes entirely from the streaked copy blended over the picture.
void streaked(Steps& picture, ToneTables&)
{
    picture.blend(picture.branch().then(tvkMotionBlur, 90, 100).then(tvkAdjustHLS, nullptr, -50, 0, 0), 100,
                  tvkBlendSoftLight2);
}

void flat(Steps&, ToneTables& tones)
{
    tones.curve(red, {0, 0, 165, 99, 255, 255}).curve(all, {100, 70, 182, 177});
}

void (*const recipes[tvkRetroLooks])(Steps&, ToneTables&) = {
    coldMonochrome, peach,     amber,   bleached,     redCast,  pale,
    redShadows,     greenCast, crossed, greenShadows, streaked, flat};

}  // namespace

short tvkEffect(TVK_BITMAP* bitmap, int look)
{
    if (look < 0 || look >= tvkRetroLooks)
        return tvkUnsuitable;
    return tvkCatch([&] {
        Steps picture(bitmap);
        ToneTables tones;
        // The recipe must run before data() is read, since it fills the tables.
        recipes[look](picture.in(Pixels::Rgb), tones);
        return picture.then(tvkApplyLutMore, nullptr, tones.data()).handOver(nullptr);
    });
}

short tvkEffect2(TVK_BITMAP* bitmap, int look)
{
    // Numbers 1 to 9 are the numbered curves. Above them the recipes follow from their second one:
    // 10 becomes 1, peach, and 20 becomes 11, flat. Number 0 is passed on as it is, and negative
    // ones are turned down by tvkEffect.
    if (look < 1 || look > numberedCurves)
        return tvkEffect(bitmap, look < 1 ? look : look - numberedCurves);
    return tvkCatch([&] {
        Steps picture(bitmap);
        picture.in(Pixels::Rgb);
        // The first curve is meant for greys; contrastMonochrome in dosed.cpp feeds it greys as
        // well.
        if (look == 1)
            picture.then(tvkDesaturate, nullptr);
        // The temporary tables live until the end of this statement, so their data is still there
        // while the step runs.
        return picture.then(tvkApplyLutMore, nullptr, tvkNumberedCurve(look).data()).handOver(nullptr);
    });
}
