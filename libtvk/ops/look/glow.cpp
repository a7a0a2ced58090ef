// Looks that blend a blurred copy over the picture.
#include "libtvk/api/blend.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/look.h"
#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/steps.h"

short tvkBloom(TVK_BITMAP* from, TVK_BITMAP* to, int mode, int radius, int opacity)
{
    // The blurred copy starts from the same source as the picture below it, which stays sharp.
    return Steps(from).blend(Steps(from).then(tvkStackBlur, radius), opacity, mode).handOver(to);
}

short tvkVividBlur(TVK_BITMAP* from, TVK_BITMAP* to, int opacity, int radius)
{
    Steps glow(from);
    glow.in(Pixels::Colours).then(tvkAdjust, nullptr, 0, 60, 1.0).then(tvkStackBlur, radius);
    return Steps(from).blend(glow, opacity, tvkBlendSoftLight).handOver(to);
}

short tvkThermal(TVK_BITMAP* from, TVK_BITMAP* to, int radius)
{
    Steps picture(from);
    picture.in(Pixels::Rgb).then(tvkColorize, nullptr, 200, 3, 33).then(tvkNegate, nullptr);
    // Branched after the tint and the negative, so the glow is a blur of the coloured picture. The
    // same glow is blended twice, the second time over the result of the first, which strengthens
    // the effect.
    Steps glow = picture.branch();
    glow.then(tvkStackBlur, radius);
    return picture.blend(glow, 100, tvkBlendSoftLight).blend(glow, 100, tvkBlendSoftLight).handOver(to);
}

short tvkThermal2(TVK_BITMAP* bitmap, int radius)
{
    return tvkThermal(bitmap, nullptr, radius);
}
