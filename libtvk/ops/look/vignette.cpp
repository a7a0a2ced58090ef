// Pictures that fade towards their corners.
#include <vector>

#include "libtvk/api/look.h"
#include "libtvk/ops/frame/falloff.h"
#include "libtvk/ops/frame/mix.h"
#include "libtvk/ops/frame/recolour.h"

namespace {

// The offsets move the centre of the vignette away from the middle of the picture, in pixels.
// Distances are divided by the radius, so a larger one slows the change towards the corners.
struct Vignette {
    int xOffset, yOffset;
    double power, radius;
};

// The weights say how much of each pixel the vignette leaves.
typedef std::function<void(uint32_t* pixels, const uint8_t* weights, int count)> RowShader;

short shade(TVK_BITMAP* from, TVK_BITMAP* to, const Vignette& vignette, const RowShader& shader)
{
    // The negated comparisons also refuse NaN, which a plain test for <= 0 would let through.
    if (from->Type == tvkTypeBit || !(vignette.power > 0) || !(vignette.radius > 0))
        return tvkUnsuitable;
    const auto squareAt = [&](int place, int offset, int length) {
        const double distance = tvkFromMiddle(double(place) - offset, length) / vignette.radius;
        return distance * distance;
    };
    return tvkChange(from, to, nullptr, Pixels::Rgb, [&](TVK_BITMAP& picture, const Area& area) {
        const Falloff falloff(vignette.power);
        // The horizontal squares depend on x alone, so they are worked out once and serve all
        // rows.
        std::vector<double> across;
        for (int x = 0; x < area.width; ++x)
            across.push_back(squareAt(x, vignette.xOffset, area.width));
        // The rows share this buffer, so each must be shaded before the weights of the next are
        // written.
        std::vector<uint8_t> weights(across.size());
        tvkEachRow(picture, area, [&](uint32_t* row, int y) {
            const double down = squareAt(y, vignette.yOffset, area.height);
            // By Pythagoras the two squares add up to the squared distance, which is what the
            // falloff is asked for; no root is taken here.
            std::transform(across.begin(), across.end(), weights.begin(),
                           [&falloff, down](double square) { return falloff.at(square + down); });
            shader(row, weights.data(), area.width);
        });
    });
}

TVK_FAST
void fade(uint32_t* __restrict pixels, const uint8_t* weights, int count, uint32_t colour)
{
    for (int x = 0; x < count; ++x)
        pixels[x] = tvkWithRgb(pixels[x], tvkRgbOf(tvkMix(pixels[x], colour, weights[x])));
}

// Undoes a fade to black by dividing by the weight: level 100 at weight 128 becomes 199, and level
// 200 is capped at 255. Weight 0 gives 255 instead of a division by zero.
void brighten(uint32_t* pixels, const uint8_t* weights, int count)
{
    for (int x = 0; x < count; ++x) {
        const Rgb old = tvkRgbOf(pixels[x]);
        const auto restored = [&](int level) {
            return weights[x] ? std::min(level * 255 / weights[x], 255) : 255;
        };
        pixels[x] = tvkWithRgb(pixels[x], {restored(old.red), restored(old.green), restored(old.blue)});
    }
}

}  // namespace

short tvkAddVignette(TVK_BITMAP* from, TVK_BITMAP* to, int xOffset, int yOffset, int add, double power,
                     double radius)
{
    const unsigned char black[3] = {};
    // The two overloads take their arguments in a different order: here the offsets come first,
    // there the power and radius.
    return add ? tvkAddVignette(from, to, power, radius, xOffset, yOffset, black)
               : shade(from, to, {xOffset, yOffset, power, radius}, brighten);
}

short tvkAddVignette(TVK_BITMAP* from, TVK_BITMAP* to, double power, double radius, int xOffset, int yOffset,
                     const unsigned char colour[3])
{
    const uint32_t pixel = tvkWithRgb(0, {colour[0], colour[1], colour[2]});
    return shade(
        from, to, {xOffset, yOffset, power, radius},
        [&](uint32_t* pixels, const uint8_t* weights, int count) { fade(pixels, weights, count, pixel); });
}
