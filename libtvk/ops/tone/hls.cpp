// Changes of hue, lightness and saturation. Colour maps and tables are computed in floating point, pixels in
// integers.
#include <array>
#include <cmath>

#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/recolour.h"

namespace {

// How much of a channel a hue has, in 60ths. The hue may exceed its range by up to 360 degrees.
template <class Number>
Number shareAt(Number hue)
{
    // The share rises to 60 over the first 60 degrees, stays there until 180, falls to 0 at 240
    // and remains 0: hues 30 and 210 both give 30, and 300 gives 0.
    hue = hue >= 360 ? hue - 360 : hue;
    return std::max<Number>(std::min<Number>(std::min<Number>(hue, 240 - hue), 60), 0);
}

// The colour of a hue from 0 to 360, between its weakest and its strongest channel.
template <class Number, class ToByte>
Rgb colourOfHue(Number hue, Number least, Number most, const ToByte& toByte)
{
    // The channels follow the same curve, with red 120 degrees and blue 240 ahead of green. Hue 0
    // gives them shares of 60, 0 and 0, which is red.
    const auto channel = [&](Number ahead) {
        return toByte(least + (most - least) * shareAt(hue + ahead) / 60);
    };
    return {channel(120), channel(0), channel(240)};
}

Rgb hlsToRgb(double hue, double lightness, double saturation)
{
    // Lightness is the mean of the extremes, so the weakest channel is 2 * lightness - most:
    // lightness 0.25 with saturation 0.5 gives 0.375 and 0.125.
    const double most =
        lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    const double trifle = 1e-9;  // keeps rounding errors from truncating 5.999... to 5
    // Wraps hues outside the circle, negative ones too: -30 becomes 330.
    return colourOfHue(hue - 360 * std::floor(hue / 360), 2 * lightness - most, most,
                       [&](double value) { return tvkLimitToByte(int(value * 255 + trifle)); });
}

struct HlsChange {
    double degrees;
    int lightness, saturation;  // percent
};

// changeAt(hue) says what happens to the entries of that hue.
short changePalette(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4],
                    const std::function<HlsChange(double)>& changeAt)
{
    return tvkRecolour(from, to, rect, Pixels::Bytes, [&](Rgb old) {
        double hue, lightness, saturation;
        tvkRgbToHls(old.red, old.green, old.blue, &hue, &lightness, &saturation);
        const HlsChange change = changeAt(hue);
        const auto plus = [](double value, int percent) {
            return std::clamp(value + percent / 100.0, 0.0, 1.0);
        };
        // A grey entry has no hue of its own, so it must stay unsaturated or it would take on a
        // colour.
        return hlsToRgb(hue + change.degrees, plus(lightness, change.lightness),
                        saturation > 0 ? plus(saturation, change.saturation) : 0);
    });
}

// Branch-free select. A branch around a division would prevent vectorisation.
int either(bool condition, int yes, int no)
{
    // The negated condition is a mask of all ones or all zeros. Both choices are evaluated
    // beforehand, so neither may rely on the condition to avoid a division by zero.
    return no + ((yes - no) & -int(condition));
}

// part / whole, with 0 / 0 giving 0.
int shareOf(int part, int whole)
{
    return tvkQuotient(part, whole + (whole == 0));
}

// In whole degrees from 0 to 359, for channels of any scale.
int hueOf(const Rgb& colour)
{
    const int most = colour.most();
    const bool isRed = colour.red == most, isGreen = colour.green == most;
    // On ties red wins over green, and green over blue; grey gives 0. For (255, 0, 51) lean is
    // -51, the quotient -12 and the hue 348.
    const int lean = either(isRed, colour.green - colour.blue,
                            either(isGreen, colour.blue - colour.red, colour.red - colour.green));
    const int hue = shareOf(lean * 60, most - colour.least()) + either(isRed, 0, either(isGreen, 120, 240));
    return hue + either(hue < 0, 360, 0);
}

const int oneBits = 12, one = 1 << oneBits;  // of fixed-point numbers

int toFixed(int level)
{
    return level * one / 255;
}

int limitedToOne(int value)
{
    return either(value < 0, 0, either(value > one, one, value));
}

// `turn` is the hue shift in degrees, 0 to 359; the other two changes are in fixed point.
Rgb shifted(const Rgb& old, int turn, int moreLightness, int moreSaturation)
{
    const Rgb colour = {toFixed(old.red), toFixed(old.green), toFixed(old.blue)};
    const int sum = colour.most() + colour.least(), range = colour.most() - colour.least();
    const int hue = hueOf(colour) + turn;
    // The widest range a colour of this lightness can have. For black and white it is 0, but so is
    // the range, and shareOf gives 0.
    const int widest = either(sum < one + 2, sum, 2 * one - sum);
    const int saturation = limitedToOne(shareOf(range * one, widest) + either(range > 0, moreSaturation, 0));
    const int lightness = limitedToOne(sum / 2 + moreLightness);
    const int product = saturation * lightness >> oneBits;
    // Red with 10 percent more lightness, 409 in fixed point, has lightness 2457, saturation 4096
    // and product 2457. That gives most 4096 and least 818, so (255, 50, 50).
    const int most = lightness + (lightness > one / 2 ? saturation - product : product);
    return colourOfHue(hue >= 360 ? hue - 360 : hue, 2 * lightness - most, most,
                       [](int value) { return limitedToOne(value) * 255 >> oneBits; });
}

const int hueRanges = 6;

// The gains are in 255ths. Each applies fully within 15 degrees of its hue, then blends into its neighbour.
Rgb withGain(const Rgb& old, const std::array<int, hueRanges>& gains)
{
    const int sum = old.most() + old.least(), lightness = sum >> 1, hue = hueOf(old);
    const bool isDark = sum < 258;
    // 511 rather than 510 keeps the divisor above 0 even for white, whose sum is 510.
    const int before = shareOf((old.most() - old.least()) * 255, either(isDark, sum, 511 - sum));
    // nextShare is in 30ths: 0 up to 15 degrees into the range and 30 from 45 on. Hue 30 takes
    // half of each gain.
    const int range = hue / 60, nextShare = std::min(std::max(hue - 60 * range - 15, 0), 30);
    int gain = 0, nextGain = 0;
#pragma GCC unroll 6
    for (int i = 0; i < hueRanges; ++i) {  // indexing by `range` would prevent vectorisation
        gain += either(i == range, gains[size_t(i)], 0);
        nextGain += either(i == range, gains[size_t((i + 1) % hueRanges)], 0);
    }
    // A gain of 255 leaves saturation alone, 0 makes grey, and 510 doubles it up to the limit.
    const auto scaled = [&](int by) { return std::min(before * by / 255, 255); };
    const int saturation = (scaled(gain) * (30 - nextShare) + scaled(nextGain) * nextShare) / 30;
    const int product = saturation * lightness / 255;
    const int most = lightness + (isDark ? product : saturation - product);
    return colourOfHue(hue, 2 * lightness - most, most, tvkLimitToByte);
}

int limitedPercent(int percent)
{
    return std::clamp(percent, -100, 100);
}

}  // namespace

void tvkRgbToHls(int red, int green, int blue, double* hue, double* lightness, double* saturation)
{
    const double r = red / 255., g = green / 255., b = blue / 255.;
    const double most = std::max({r, g, b}), least = std::min({r, g, b}), range = most - least;
    *lightness = (most + least) / 2;
    *hue = *saturation = 0;
    // Grey has no hue, and the divisions below would be by zero.
    if (range == 0)
        return;
    *saturation = range / (*lightness <= 0.5 ? most + least : 2 - most - least);
    // Counted in sixths of the circle from the strongest channel's own hue: cyan, (0, 255, 255),
    // gives 1 + 2 = 3, so 180 degrees. Only red's case can go below 0, when blue exceeds green.
    const double sixth = r == most ? (g - b) / range : g == most ? (b - r) / range + 2 : (r - g) / range + 4;
    *hue = sixth < 0 ? sixth * 60 + 360 : sixth * 60;
}

short tvkColorize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int hue, int lightness, int saturation)
{
    const double lift = limitedPercent(lightness) / 100.0;
    Rgb colours[256];
    // The tint is computed once per luminance, so a pixel needs only a lookup. A positive lift
    // moves greys towards white and a negative one towards black: with 50, black becomes 0.5 and
    // white stays.
    for (int level = 0; level < 256; ++level) {
        const double grey = level / 255.0;
        colours[level] = hlsToRgb(hue, lift > 0 ? (1 - lift) * grey + lift : grey * (1 + lift),
                                  limitedPercent(saturation) / 100.0);
    }
    return tvkRecolour(from, to, rect, tvkPaletteOr(Pixels::Rgb, *from),
                       [&](Rgb old) { return colours[old.luminance()]; });
}

short tvkAdjustHLS(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int hue, int lightness,
                   int saturation)
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    if (!hue && !lightness && !saturation)
        return tvkLeaveAsItIs(from, to, rect);
    if (from->Type == tvkTypePalette)
        return changePalette(from, to, rect, [&](double) {
            // Hue counts in hundredths of the circle: 25 is 90 degrees.
            return HlsChange{hue * 3.6, lightness, saturation};
        });
    // The same unit in whole degrees, brought to 0 to 359: -30 gives -108, then 252. The first
    // remainder also keeps the product small.
    const int turn = (hue % 100 * 360 / 100 + 360) % 360;
    const int moreLightness = limitedPercent(lightness) * one / 100,
              moreSaturation = limitedPercent(saturation) * one / 100;
    return tvkRecolour(from, to, rect, Pixels::Colours,
                       [=](Rgb old) { return shifted(old, turn, moreLightness, moreSaturation); });
}

short tvkAdjustHLS2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const int hue[6],
                    const int lightness[6], const int saturation[6])
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    const auto isUnset = [](const int* changes) {
        return std::count(changes, changes + hueRanges, 0) == hueRanges;
    };
    // Hue and lightness changes act on palette pictures only. With saturation alone, a palette
    // goes through withGain like true colour.
    if (from->Type == tvkTypePalette && !(isUnset(hue) && isUnset(lightness)))
        return changePalette(from, to, rect, [&](double degrees) {
            // Picks the nearest of six hues 60 degrees apart; 350 rounds to 6, which wraps to 0.
            const int range = int(degrees / 60 + 0.5) % hueRanges;
            return HlsChange{double(hue[range]), lightness[range], saturation[range]};
        });
    if (from->Type == tvkTypeGrey || isUnset(saturation))
        return tvkLeaveAsItIs(from, to, rect);
    std::array<int, hueRanges> gains;
    // Percent become 255ths around 255: -100 gives 0, 0 gives 255 and 100 gives 510.
    std::transform(saturation, saturation + hueRanges, gains.begin(),
                   [](int percent) { return 255 + limitedPercent(percent) * 255 / 100; });
    return tvkRecolour(from, to, rect, tvkPaletteOr(Pixels::Rgb, *from),
                       [=](Rgb old) { return withGain(old, gains); });
}
