// Looks that are blended with the original picture, with a strength in percent.
#include "libtvk/api/blend.h"
#include "libtvk/api/look.h"
#include "libtvk/ops/frame/steps.h"
#include "libtvk/ops/look/tonetables.h"

namespace {

const ToneTables::Channels red = ToneTables::Red, all = ToneTables::All;

Rgb grey(int level)
{
    return {level, level, level};
}

// The look gives the colour at full strength, and the blend with the old colour happens here, so a
// look need not know the strength.
template <class Look>
short mixIn(TVK_BITMAP* bitmap, int strength, const Look& look)
{
    return tvkRecolour(bitmap, nullptr, nullptr, Pixels::Rgb,
                       [&](Rgb old) { return old.towards(look(old), strength); });
}

short contrastMonochrome(TVK_BITMAP* bitmap, int strength)
{
    const ToneTables tones = tvkNumberedCurve(1);
    return mixIn(bitmap, strength, [&](Rgb old) { return tones(grey(old.lightness())); });
}

// The first retro look depends only on lightness, so applying it to a grey ramp gives its look-up table.
short coldMonochrome(TVK_BITMAP* bitmap, int strength)
{
    OwnedBitmap ramp;
    if (!tvkAllock(&ramp, tvkTypeRgb, 4, 256, 1))
        return tvkNoMemory;
    // Three equal bytes for each level: bytes 300 to 302 hold 100.
    for (int i = 0; i < 3 * 256; ++i)
        ramp.Data[i] = uint8_t(i / 3);
    // Runs the first recipe of retro.cpp on 256 pixels instead of the whole picture. The lookup
    // below relies on the ramp still having three bytes per pixel afterwards.
    if (const short stop = tvkEffect(&ramp, 0))
        return stop;
    return mixIn(bitmap, strength, [&](Rgb old) {
        const uint8_t* const colour = ramp.Data + 3 * old.lightness();
        return Rgb{colour[0], colour[1], colour[2]};
    });
}

short redFilter(TVK_BITMAP* bitmap, int strength)
{
    // Green and blue are ignored. A red of 250 would give 262 and is held at 255.
    return mixIn(bitmap, strength, [](Rgb old) { return grey(std::min(old.red + 12, 255)); });
}

short orangeFilter(TVK_BITMAP* bitmap, int strength)
{
    // The constant adds 51 levels, so black becomes 51. White would come to 270, hence the limit.
    return mixIn(bitmap, strength, [](Rgb old) {
        return grey(std::min((66 * old.red + 16 * old.green + 4 * old.blue + 5100) / 100, 255));
    });
}

short greenFilter(TVK_BITMAP* bitmap, int strength)
{
    const ToneTables tones = ToneTables().curve(all, {0, 42, 67, 57, 114, 122, 191, 208, 255, 248});
    return mixIn(bitmap, strength, [&](Rgb old) {
        const Rgb toned = tones(old);
        // The weights add up to 17, so the grey stays within the range of the toned channels.
        return grey((3 * toned.red + 11 * toned.green + 3 * toned.blue) / 17);
    });
}

short toBlueAndOrange(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // Runs from {13, 52, 106} at level 0 to {255, 124, 0} at level 255. Multiplying before
    // dividing keeps the fractions: level 128 gives {134, 88, 52}.
    return tvkRecolour(from, to, nullptr, Pixels::Rgb, [](Rgb old) {
        const int level = old.lightness();
        return Rgb{13 + 242 * level / 255, 52 + 72 * level / 255, 106 * (255 - level) / 255};
    });
}

// The strength applies only to the gradient.
short withGradient(TVK_BITMAP* bitmap, int strength, const ToneTables& tones, tvkBlendMode mode)
{
    Steps picture(bitmap);
    picture.in(Pixels::Rgb).then(tvkApplyLutMore, nullptr, tones.data());
    // The branch is taken after the tone tables were applied, so the gradient follows the toned
    // lightness and is blended over the toned picture.
    return picture.blend(picture.branch().then(toBlueAndOrange), strength, mode).handOver(nullptr);
}

short softGradient(TVK_BITMAP* bitmap, int strength)
{
    return withGradient(bitmap, strength, ToneTables().curve(all, {0, 0, 59, 46, 216, 217, 255, 255}),
                        tvkBlendSoftLight2);
}

short lightGradient(TVK_BITMAP* bitmap, int strength)
{
    ToneTables tones;
    tones.curve(all, {0, 0, 65, 56, 201, 225, 255, 255}).curve(red, {0, 0, 49, 58, 160, 170, 255, 255});
    return withGradient(bitmap, strength, tones.adjust(0, 0, 1.24), tvkBlendScreen);
}

short faded(TVK_BITMAP* bitmap, int strength)
{
    ToneTables tones;
    tones.curve(all, {0,   21,  16,  22,  32,  24,  48,  30,  64,  41,  80,  58,  96,  82,  112, 108, 128,
                      132, 144, 154, 160, 172, 176, 188, 192, 201, 208, 213, 224, 223, 240, 233, 255, 241});
    return mixIn(bitmap, strength, [&](Rgb old) {
        const Rgb toned = tones(old);
        // Moves the channel a fifth of the way to the luminance, then reduces its distance from 93
        // to 80 percent and centres the result on 100. Level 200 with luminance 150 gives 190,
        // then 77 + 100 = 177.
        const auto softened = [&](int level) {
            return tvkLimitToByte(80 * ((4 * level + toned.luminance()) / 5 - 93) / 100 + 100);
        };
        return Rgb{softened(toned.red), softened(toned.green), softened(toned.blue)};
    });
}

short warm(TVK_BITMAP* bitmap, int strength)
{
    ToneTables tones;
    tones.curve(all, {0, 0, 57, 47, 204, 211, 255, 255}).curve(red, {0, 0, 144, 111, 255, 255}).exposure(40);
    return mixIn(bitmap, strength, [&](Rgb old) {
        // The factors depend on the luminance: from 255, 213 and 202 in black to 253, 246 and 200
        // in white. Shadows thus lose more green than highlights. No factor exceeds 255, so the
        // products stay valid indices for the tone tables.
        const int y = old.luminance();
        return tones({old.red * (255 - 2 * y / 255) / 255, old.green * (213 + 33 * y / 255) / 255,
                      old.blue * (202 - 2 * y / 255) / 255});
    });
}

short muted(TVK_BITMAP* bitmap, int strength)
{
    const ToneTables tones = ToneTables().curve(all, {0, 40, 74, 64, 123, 126, 173, 193, 255, 229});
    return mixIn(bitmap, strength, [&](Rgb old) {
        // Each row of weights adds up to 1, so greys stay as they are but for truncation. A
        // channel's own weight is 0.63 above its weight in the other two rows, which leaves 63
        // percent of the differences between channels.
        const auto sum = [&](float ofRed, float ofGreen, float ofBlue) {
            return tvkLimitToByte(
                int(ofRed * float(old.red) + ofGreen * float(old.green) + ofBlue * float(old.blue)));
        };
        return tones({sum(0.70881f, 0.26455f, 0.02664f), sum(0.07881f, 0.89455f, 0.02664f),
                      sum(0.07881f, 0.26455f, 0.65664f)});
    });
}

// The numbers have a gap from 5 to 9, so they are searched for and not used as an index. A number
// that is not listed ends in tvkUnsuitable.
const struct {
    int number;
    short (*apply)(TVK_BITMAP* bitmap, int strength);
} looks[] = {
    {0, contrastMonochrome}, {1, coldMonochrome}, {2, redFilter}, {3, orangeFilter}, {4, greenFilter},
    {10, softGradient},      {11, lightGradient}, {12, faded},    {13, warm},        {14, muted}};

}  // namespace

short tvkEffect3(TVK_BITMAP* bitmap, int look, int strength)
{
    if (bitmap->Type == tvkTypeBit)
        return tvkNeverSuitable;
    for (const auto& known : looks)
        if (known.number == look)
            return tvkCatch([&] { return known.apply(bitmap, std::clamp(strength, 0, 100)); });
    return tvkUnsuitable;
}
