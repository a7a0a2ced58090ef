// Desaturation, plain or tinted.
#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/recolour.h"

namespace {

// Each channel is limited on its own, so a tint on a light grey clips: grey 230 with a red tint of
// 64 gives 255, not 294.
Rgb tinted(int grey, const Rgb& tint)
{
    return {tvkLimitToByte(grey + tint.red), tvkLimitToByte(grey + tint.green),
            tvkLimitToByte(grey + tint.blue)};
}

// The limit is far beyond any visible effect, and low enough that the sums of products cannot overflow.
int limitedPercent(int percent)
{
    return std::clamp(percent, -1000000, 1000000);
}

short mix(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Rgb weights, int white, const Rgb& tint)
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    weights = {limitedPercent(weights.red), limitedPercent(weights.green), limitedPercent(weights.blue)};
    // A percentage of full level: 100 adds 25500 to a sum that is divided by 100 later, so each
    // grey rises by 255. With every term at its limit, the sum is 4 * 255,000,000 = 1,020,000,000,
    // which still fits an int.
    const int constant = limitedPercent(white) * 255;
    return tvkRecolour(from, to, rect, Pixels::Rgb, [=](Rgb old) {
        const int sum =
            constant + weights.red * old.red + weights.green * old.green + weights.blue * old.blue;
        // The grey is limited before the tint is added, so a negative sum becomes black first and
        // still takes the full tint.
        return tinted(tvkLimitToByte(sum / 100), tint);
    });
}

}  // namespace

short tvkDesaturate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    if (from->Type == tvkTypeGrey)
        return tvkLeaveAsItIs(from, to, rect);
    return tvkRecolour(from, to, rect, Pixels::Rgb, [](Rgb old) {
        // The mean of the strongest and the weakest channel, whatever the hue: 255, 0, 0 gives
        // 127.
        const int grey = (old.most() + old.least()) >> 1;
        return Rgb{grey, grey, grey};
    });
}

short tvkSepia(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength)
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    strength = std::clamp(strength, 0, 399);  // red has then reached 255
    const Rgb tint = {64 * strength / 100, 32 * strength / 100, 0};
    return tvkRecolour(from, to, rect, Pixels::Rgb, [=](Rgb old) { return tinted(old.luminance(), tint); });
}

short tvkOldMovies(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength)
{
    // Limiting comes first to keep 64 * strength within an int. A negative strength counts as 0
    // and gives a plain grey.
    strength = std::max(limitedPercent(strength), 0);
    const Rgb tint = {64 * strength / 100, 32 * strength / 100, 64 * strength / 100};
    return tvkRecolour(from, to, rect, Pixels::Rgb, [=](Rgb old) {
        // The weights add up to 1000, so white stays at 255 before the tint.
        return tinted((222 * old.red + 707 * old.green + 71 * old.blue) / 1000, tint);
    });
}

short tvkChannelMixer(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue,
                      int constant)
{
    return mix(from, to, rect, {red, green, blue}, constant, {});
}

short tvkDesaturate2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue,
                     int tint, const unsigned char tintColour[3])
{
    const auto added = [&](int channel) {
        // A tint of 0 or less, or a null colour, adds nothing. Otherwise the tint is a percentage
        // of the colour: 50 with a channel of 200 adds 100.
        return tint > 0 && tintColour ? limitedPercent(tint) * tintColour[channel] / 100 : 0;
    };
    return mix(from, to, rect, {red, green, blue}, 0, {added(0), added(1), added(2)});
}
