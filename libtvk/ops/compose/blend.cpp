// Blends a layer over a picture, in one of the blend modes.
#include <array>
#include <utility>

#include "libtvk/ops/compose/blendmodes.h"
#include "libtvk/ops/compose/layerrows.h"
#include "libtvk/ops/frame/mix.h"
#include "libtvk/ops/frame/steps.h"

namespace {

// The three levels of a pixel add up to between 0 and 765. In ink mode a picture pixel with a sum
// up to 134 heads for black and one from 466 for white. Sums in between take the default formula
// of tvkBlendedLevel.
const int blackInkSum = 134, whiteInkSum = 466;  // of the three channels

// The mode is a template argument, so the compiler can settle the switch in tvkBlendedLevel once
// per row function and not for each channel.
template <int Mode>
TVK_FAST __attribute__((flatten)) void blendRow(uint32_t* pixels, const uint32_t* layer, int count,
                                                int weight)
{
    for (int x = 0; x < count; ++x) {
        const Rgb under = tvkRgbOf(pixels[x]), over = tvkRgbOf(layer[x]);
        // Taken from the picture and not from the layer, so ink mode sends all three channels of a
        // pixel the same way.
        const int sum = under.red + under.green + under.blue;
        const auto level = [&](int p, int q) {
            const bool isSolid = Mode == tvkBlendInk && (sum <= blackInkSum || sum >= whiteInkSum);
            const int solid = sum <= blackInkSum ? 0 : 255;
            return tvkWeighedLevel(p, isSolid ? solid : tvkBlendedLevel(Mode, p, q), weight);
        };
        pixels[x] = tvkWithRgb(pixels[x], {level(under.red, over.red), level(under.green, over.green),
                                           level(under.blue, over.blue)});
    }
}

// Entry i of the array is blendRow<i>, so a mode serves directly as the index.
template <int... Modes>
auto rowBlenders(std::integer_sequence<int, Modes...>)
{
    return std::array{blendRow<Modes>...};
}

// A negative weight means: use the layer's alpha.
void coverRow(uint32_t* pixels, const uint32_t* layer, int count, int weight)
{
    for (int x = 0; x < count; ++x) {
        // The layer counts only as far as the picture's own pixel is opaque. With a picture alpha
        // of 128 and a weight of 200 the cover is 25600 / 255 = 100.
        const uint32_t cover = (pixels[x] >> 24) * (weight < 0 ? layer[x] >> 24 : uint32_t(weight)) / 255;
        pixels[x] = tvkWithRgb(pixels[x], tvkRgbOf(tvkMix(layer[x], pixels[x], cover)));
    }
}

bool isBlendMode(int mode)
{
    return (mode >= 0 && mode <= tvkBlendDivide) || mode == tvkBlendShade || mode == tvkBlendInk;
}

}  // namespace

short tvkCombine2(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* layer, int opacity, int mode,
                  int stretch)
{
    // This test must come before the table lookup below, which has no bounds check.
    if (!(layer->Type & (tvkTypeGrey | tvkRgbTypes)) || !isBlendMode(mode))
        return tvkUnsuitable;
    // Single bits cannot hold blended colours, so the picture is converted first and the function
    // then runs again on the result.
    if (from->Type == tvkTypeBit)
        return Steps(from).inTrueColour().then(tvkCombine2, layer, opacity, mode, stretch).handOver(to);
    // LayerRows needs at most 8 bits per component. The conversion has to succeed before its
    // picture is used in the row loop.
    Steps bytes(layer);
    if (const short stop = bytes.in(Pixels::Shallow).result())
        return stop;
    const bool covers = mode == tvkBlendNormal;
    // A layer with alpha in normal mode ignores the opacity, since -1 makes coverRow read the
    // alpha of each pixel. Otherwise percent becomes 0 to 255, so 50 gives 127.
    const int weight = covers && layer->Type & tvkAlphaTypes ? -1 : std::clamp(opacity, 0, 100) * 255 / 100;
    // The table ends at tvkBlendInk, so a new mode that isBlendMode accepts must not have a higher
    // number.
    const auto blend =
        covers ? coverRow : rowBlenders(std::make_integer_sequence<int, tvkBlendInk + 1>())[size_t(mode)];
    return tvkChange(from, to, nullptr, Pixels::Rgb, [&](TVK_BITMAP& picture, const Area& area) {
        LayerRows rows(*bytes.picture(), area.width, area.height, stretch);
        tvkEachRow(picture, area, [&](uint32_t* row, int y) { blend(row, rows.row(y), area.width, weight); });
    });
}

short tvkCombine(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* layer, int opacity, int mode)
{
    return tvkCombine2(from, to, layer, opacity, mode, true);
}
