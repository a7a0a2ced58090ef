#include "libtvk/formats/psd/blending.h"

#include <algorithm>
#include <cmath>

#include "libtvk/api/compose.h"
#include "libtvk/core/module.h"

namespace {

float multiply(float below, float above)
{
    return below * above;
}

float screen(float below, float above)
{
    return below + above - below * above;
}

float hardLight(float below, float above)
{
    return above <= 0.5f ? multiply(below, 2 * above) : screen(below, 2 * above - 1);
}

float softLight(float below, float above)
{
    const float range = above <= 0.5f ? below - below * below : std::sqrt(below) - below;
    return below + (2 * above - 1) * range;
}

float dodge(float below, float above)
{
    return below <= 0 ? 0 : above >= 1 ? 1 : std::min(below / (1 - above), 1.0f);
}

// Of one channel; levels are from 0 to 1.
typedef float (*Blend)(float below, float above);
const struct {
    char name[5];
    Blend blend;
} modes[] = {
    {"norm", [](float, float above) { return above; }},
    {"mul ", multiply},
    {"scrn", screen},
    {"over", [](float below, float above) { return hardLight(above, below); }},
    {"dark", [](float below, float above) { return std::min(below, above); }},
    {"lite", [](float below, float above) { return std::max(below, above); }},
    {"hLit", hardLight},
    {"sLit", softLight},
    {"diff", [](float below, float above) { return std::abs(below - above); }},
    {"smud", [](float below, float above) { return below + above - 2 * below * above; }},
    {"lddg", [](float below, float above) { return std::min(below + above, 1.0f); }},
    {"lbrn", [](float below, float above) { return std::max(below + above - 1, 0.0f); }},
    {"div ", dodge},
    {"idiv", [](float below, float above) { return 1 - dodge(1 - below, 1 - above); }},
};

Blend blendOf(uint32_t blending)
{
    for (const auto& mode : modes)
        if (blending == be32Of(mode.name))
            return mode.blend;
    return nullptr;
}

}  // namespace

bool tvkBlendsAsPsd(uint32_t blending)
{
    return blendOf(blending);
}

short tvkBlendAsPsd(TVK_BITMAP* layer, TVK_BITMAP* below, int left, int top, uint32_t blending, int opacity,
                    bool isClipped)
{
    if (blending == be32Of("norm") && !isClipped)
        return tvkBitblt(layer, nullptr, below, left, top, opacity, true);
    const Blend blend = blendOf(blending);
    const int64_t right = std::min<int64_t>(int64_t(left) + layer->Width, below->Width);
    const int64_t bottom = std::min<int64_t>(int64_t(top) + layer->Height, below->Height);
    for (int64_t y = std::max(top, 0); y < bottom; ++y)
        for (int64_t x = std::max(left, 0); x < right; ++x) {
            const unsigned char* const over = tvkRow(layer, int(y - top)) + 4 * (x - left);
            unsigned char* const under = tvkRow(below, int(y)) + 4 * x;
            const float cover = float(over[3] * opacity) / (255 * 255), old = float(under[3]) / 255;
            const float shared = isClipped ? 1 : old, sum = isClipped ? 1 : cover + old - cover * old;
            if (cover == 0 || (isClipped && old == 0))
                continue;
            for (int c = 0; c < 3; ++c) {
                const float p = float(under[c]) / 255, q = float(over[c]) / 255;
                const float mixed = q + shared * (blend(p, q) - q);
                under[c] = (unsigned char)((p * shared * (1 - cover) + mixed * cover) / sum * 255 + 0.5f);
            }
            if (!isClipped)
                under[3] = (unsigned char)(sum * 255 + 0.5f);
        }
    return tvkOk;
}
