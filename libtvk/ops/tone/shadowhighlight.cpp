#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/recolour.h"

namespace {

// In 256ths of a level of luminance. The effect fades in: a hard threshold would draw contours in smooth
// areas such as skies.
const int shadowsEnd = 80 * 256, highlightsStart = 177 * 256, fade = 32 * 256;

}  // namespace

short tvkAdjustShadowHighlight(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int shadow, int highlight)
{
    const int shadowCut = std::clamp(shadow, -100, 100) * 30 / 100;
    const int highlightCut = std::clamp(highlight, -100, 100) / 2;
    return tvkRecolour(from, to, rect, Pixels::Colours, [=](Rgb old) {
        const int luminance = 77 * old.red + 150 * old.green + 29 * old.blue;
        const int depth = std::max(shadowsEnd - luminance, luminance - highlightsStart);
        const int weight = std::min(std::max(depth, 0), fade);
        const int cut = luminance < shadowsEnd ? shadowCut : highlightCut;
        const auto changed = [&](int level) {
            const int full = tvkLimitToByte(tvkQuotient((level - cut) * 255, 255 - 2 * cut));
            return level + (full - level) * weight / fade;
        };
        return Rgb{changed(old.red), changed(old.green), changed(old.blue)};
    });
}
