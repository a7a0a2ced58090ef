// Fades a picture through a mask: to a colour, to transparency, or to another picture.
#include "libtvk/api/blend.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/compose/layerrows.h"
#include "libtvk/ops/frame/falloff.h"
#include "libtvk/ops/frame/mix.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/steps.h"

namespace {

const int maskBlurSize = 5;

// Brings the mask to plain grey, where a byte is directly a share from 0 to 255. After a
// conversion the transparent index is dropped, because a mask value is a share and none of them
// may count as see-through.
void makeGrey(Steps& mask)
{
    mask.in(Pixels::Shallow);
    if (!tvkIsPlainGrey(*mask.picture()))
        mask.then(tvkConvert, tvkToGrey, tvkDitherNone).change([](TVK_BITMAP* greys) {
            greys->TransparentIndex = -1;
            return tvkOk;
        });
}

void fit(Steps& mask, int width, int height)
{
    if (mask.picture()->Width != width || mask.picture()->Height != height)
        mask.then(tvkResize, width, height, tvkFilterAverage);
}

// The fraction of a pixel (0 to 255) that is kept for this mask value.
inline uint32_t shareKept(uint32_t mask, uint32_t opacity)
{
    // The opacity is in percent. A mask value of 255 keeps the whole pixel, 0 at full opacity
    // keeps nothing, and 55 at 50 percent keeps 255 - 200 * 50 / 100 = 155. Only the lowest byte
    // of the mask pixel is read, which is enough for grey.
    return 255 - (255 - (mask & 255)) * opacity / 100;
}

TVK_FAST
void fadeToColour(uint32_t* pixels, const uint32_t* mask, int count, uint32_t opacity, uint32_t colour)
{
    for (int x = 0; x < count; ++x)
        pixels[x] = tvkWithRgb(pixels[x], tvkRgbOf(tvkMix(pixels[x], colour, shareKept(mask[x], opacity))));
}

TVK_FAST
void fadeOut(uint32_t* pixels, const uint32_t* mask, int count, uint32_t opacity)
{
    // The colour bits stay and only the alpha shrinks, so a pixel that was already half
    // transparent does not become more opaque.
    for (int x = 0; x < count; ++x)
        pixels[x] = (pixels[x] & 0xffffff) | tvkDividedBy255((pixels[x] >> 24) * shareKept(mask[x], opacity))
                                                 << 24;
}

// Each channel has its own weight from the same channel of the mask, so a coloured mask can let
// through red but not blue. At 50 percent a mask level of 255 gives a weight of 127, which takes a
// level from 0 to 127 if the other picture has 255.
void fadeToPicture(uint32_t* pixels, const uint32_t* top, const uint32_t* mask, int count, int percent)
{
    const auto level = [&](int under, int over, int masked) {
        const int weight = percent * masked / 100;
        return (under * (255 - weight) + over * weight) / 255;
    };
    for (int x = 0; x < count; ++x) {
        const Rgb under = tvkRgbOf(pixels[x]), over = tvkRgbOf(top[x]), masked = tvkRgbOf(mask[x]);
        pixels[x] = tvkWithRgb(
            pixels[x], {level(under.red, over.red, masked.red), level(under.green, over.green, masked.green),
                        level(under.blue, over.blue, masked.blue)});
    }
}

// Draws the same bands from the top and the bottom towards the middle, where inner and outer are
// shares of half the height. With a height of 80, an inner of 0.25 and an outer of 0.5 the fade
// runs from row 10 to row 20. Row 15 and its mirror row 64 are both halfway.
void drawBands(TVK_BITMAP& map, double inner, double outer, const Falloff& falloff)
{
    const int middle = map.Height / 2;
    const auto rowAt = [&](double share) {
        // Clamping first keeps the product small enough for an int, even if the share is infinite.
        const int row = int(middle * std::clamp(share, -2.0, 2.0));
        return row > middle ? middle - 1 : row;
    };
    // The end lies at least one row after the start, because their difference is the divisor
    // below.
    const int start = rowAt(inner), end = std::max(rowAt(outer), start + 1);
    for (int y = 0; y < map.Height; ++y) {
        const int depth = y < middle ? y : map.Height - 1 - y;
        memset(tvkRow(&map, y), falloff.at(double(depth - start) / (end - start)), size_t(map.Width));
    }
}

void drawEllipse(TVK_BITMAP& map, double inner, double outer, const Falloff& falloff)
{
    for (int y = 0; y < map.Height; ++y)
        for (int x = 0; x < map.Width; ++x) {
            const double dx = tvkFromMiddle(x, map.Width), dy = tvkFromMiddle(y, map.Height);
            // The depth is 1 where both distances are zero and falls outwards, turning negative
            // where the distance exceeds 1.
            const double depth = 1 - std::sqrt(dx * dx + dy * dy);
            // The order of the tests protects the division: it is reached only if inner < depth <=
            // outer, so outer - inner is greater than zero.
            tvkRow(&map, y)[x] = depth <= inner  ? 255
                                 : depth > outer ? 0
                                                 : falloff.at((depth - inner) / (outer - inner));
        }
}

}  // namespace

short tvkStretchMask(const TVK_BITMAP* mask, TVK_BITMAP* to, int width, int height)
{
    Steps greys(mask);
    makeGrey(greys);
    fit(greys, width, height);
    return greys.handOver(to);
}

short tvkMask(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* mask, int opacity,
              const unsigned char colour[3], int stretch, int blur, int useAlpha)
{
    // The mask is stretched before it is blurred, so that the blur has the same size in the
    // picture whatever the size of the mask was.
    Steps greys(mask);
    makeGrey(greys);
    if (stretch)
        fit(greys, from->Width, from->Height);
    if (blur)
        greys.then(tvkBlurGaussian, nullptr, maskBlurSize);
    // The callback below reads the grey mask, so a failed step has to end the call here.
    if (greys.result())
        return greys.result();

    const uint32_t percent = uint32_t(std::clamp(opacity, 0, 100));
    const uint32_t ground = tvkWithRgb(0, {colour[0], colour[1], colour[2]});
    const auto fade = [&](TVK_BITMAP& picture, const Area& area) {
        // A mask that was not stretched is tiled from the top left. A stretched one already has
        // the size of the picture.
        LayerRows rows(*greys.picture(), area.width, area.height, false);
        tvkEachRow(picture, area, [&](uint32_t* row, int y) {
            if (useAlpha)
                fadeOut(row, rows.row(y), area.width, percent);
            else
                fadeToColour(row, rows.row(y), area.width, percent, ground);
        });
    };
    Steps steps(from);
    steps.inTrueColour();
    // fadeOut stores its result in the alpha byte, so the picture needs a type that has one.
    if (useAlpha && steps.picture()->Type != tvkTypeRgba)
        steps.then(tvkConvert, tvkToRgba, tvkDitherNone);
    return steps.then(tvkChange, nullptr, Pixels::Rgb, fade).handOver(to);
}

short tvkCombineWithMask(TVK_BITMAP* base, const TVK_BITMAP* top, const TVK_BITMAP* mask, int percent)
{
    // The top picture may be narrower than the base but not shorter.
    if (!(base->Type & tvkRgbTypes) || !(top->Type & tvkRgbTypes) || top->Height < base->Height)
        return tvkUnsuitable;
    Steps topBytes(top), maskBytes(mask);
    for (Steps* const bytes : {&topBytes, &maskBytes})
        if (const short stop = bytes->in(Pixels::Shallow).result())
            return stop;
    return tvkChange(base, nullptr, nullptr, Pixels::Rgb, [&](TVK_BITMAP& picture, const Area& area) {
        // The top picture keeps its scale and starts at the top left, while the mask is stretched
        // over the whole base.
        LayerRows tops(*topBytes.picture(), area.width, area.height, false);
        LayerRows masks(*maskBytes.picture(), area.width, area.height, true);
        tvkEachRow(picture, area, [&](uint32_t* row, int y) {
            // Columns to the right of a narrower top picture are left as they are, so the tiling
            // of LayerRows never shows.
            fadeToPicture(row, tops.row(y), masks.row(y), std::min(area.width, top->Width),
                          std::clamp(percent, 0, 100));
        });
    });
}

short tvkCreateBlurMap(TVK_BITMAP* map, int width, int height, int radial, double inner, double outer,
                       double power)
{
    // Written as a negation so that a power that is not a number is refused as well. Such a value
    // in inner or outer could not be turned into a row.
    if (!(power > 0) || std::isnan(inner) || std::isnan(outer))
        return tvkUnsuitable;
    if (!tvkAllock(map, tvkTypeGrey, 4, width, height))
        return tvkNoMemory;
    (radial ? drawEllipse : drawBands)(*map, inner, outer, Falloff(power));
    return tvkOk;
}

// Blurs the picture where the mask is bright and leaves it sharp where the mask is 0. The blurred
// picture is made first and kept apart, because tvkCombineWithMask mixes it into the still sharp
// bitmap, which is changed in place.
short tvkBlurCompose(TVK_BITMAP* bitmap, const TVK_BITMAP*, const TVK_BITMAP* mask, int radius)
{
    Steps blurred(bitmap), fitted(mask);
    if (const short stop = blurred.then(tvkStackBlur, radius).result())
        return stop;
    fit(fitted, bitmap->Width, bitmap->Height);
    return fitted.result() ? fitted.result()
                           : tvkCombineWithMask(bitmap, blurred.picture(), fitted.picture(), 100);
}
