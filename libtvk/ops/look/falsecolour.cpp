// Looks that give each brightness a colour of its own.
#include "libtvk/api/effect.h"
#include "libtvk/api/look.h"
#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/steps.h"

namespace {

template <class ColourOf>
short mapLuminance(TVK_BITMAP* from, TVK_BITMAP* to, const ColourOf& colourOf)
{
    // 256 entries for red, then green, then blue. The colour is computed once for each level, not
    // for each pixel, and must lie within 0 to 255, since the casts would wrap around.
    unsigned char tables[768];
    for (int level = 0; level < 256; ++level) {
        const Rgb colour = colourOf(level);
        tables[level] = uint8_t(colour.red);
        tables[256 + level] = uint8_t(colour.green);
        tables[512 + level] = uint8_t(colour.blue);
    }
    return tvkApplyLutOnGrey(from, to, tables);
}

}  // namespace

short tvkApplyLutOnGrey(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char tables[768])
{
    return tvkRecolour(from, to, nullptr, tvkPaletteOr(Pixels::Rgb, *from), [=](Rgb old) {
        // The lambda copies the pointer, not the tables, so the caller must keep them until the
        // call returns.
        const unsigned char* const entry = tables + old.luminance();
        return Rgb{entry[0], entry[256], entry[512]};
    });
}

// Once backwards around the hues, from red to red.
short tvkThermal3(TVK_BITMAP* from, TVK_BITMAP* to)
{
    return mapLuminance(from, to, [](int level) {
        const auto channel = [&](int ahead) {
            // Level 0 is red, 85 blue, 170 green and 255 red again. The sum cannot be negative, so
            // the remainder is a valid angle.
            const int hue = (360 - 360 * level / 255 + ahead) % 360;
            // A trapezoid: it rises up to 60 degrees, is full until 180, falls until 240 and is 0
            // beyond.
            return 255 * std::clamp(std::min(hue, 240 - hue), 0, 60) / 60;
        };
        return Rgb{channel(120), channel(0), channel(240)};
    });
}

short tvkTritone(TVK_BITMAP* from, TVK_BITMAP* to)
{
    return mapLuminance(from, to, [](int level) {
        const int step = level % 128;
        // From red over green to blue. At step 0 the rising channel comes to 256 - 257 = -1, which
        // would wrap to 255 as a byte without the limit.
        const int falling = 255 - 255 * step / 127, rising = std::max(256 - 255 * (128 - step) / 127, 0);
        return level < 128 ? Rgb{falling, rising, 0} : Rgb{0, falling, rising};
    });
}

// Up and down twice, like the reflections in polished metal.
short tvkSilver(TVK_BITMAP* from, TVK_BITMAP* to)
{
    const Rgb turns[] = {{83, 91, 94}, {254, 254, 254}, {74, 81, 84}, {254, 254, 254}, {83, 91, 94}};
    return mapLuminance(from, to, [&](int level) {
        // Four spans of 64 levels need five turns. Level 96 is halfway from 254 to 74 in red and
        // gives 164.
        const Rgb &start = turns[level / 64], &end = turns[level / 64 + 1];
        const auto along = [&](int first, int last) { return first + (last - first) * (level % 64) / 64; };
        return Rgb{along(start.red, end.red), along(start.green, end.green), along(start.blue, end.blue)};
    });
}

short tvkMars(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // The negative comes first, so that the tint itself is not inverted.
    return Steps(from)
        .in(Pixels::Rgb)
        .then(tvkNegate, nullptr)
        .then(tvkColorize, nullptr, 0, 0, 70)
        .handOver(to);
}

short tvkNightVision(TVK_BITMAP* from, TVK_BITMAP* to, int noise, double vignettePower, double vignetteRadius)
{
    Steps picture(from);
    picture.in(Pixels::Rgb);
    // The number serves as a switch: any value but 0 adds noise of the same strength. It is added
    // before the tint so that the grain takes on the colour.
    if (noise)
        picture.then(tvkAddUniformNoise, nullptr, 80);
    picture.then(tvkColorize, nullptr, 130, -20, 30);
    if (vignettePower > 0.01)
        picture.change([&](TVK_BITMAP* green) {
            return tvkAddVignette(green, nullptr, 0, 0, true, vignettePower, vignetteRadius);
        });
    return picture.handOver(to);
}
