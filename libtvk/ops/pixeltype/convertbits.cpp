// Conversion to black and white.
#include <algorithm>
#include <cstring>
#include <vector>

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/pixeltype/convert.h"

namespace {

const int whiteFrom = 127;  // darkest luminance that a plain conversion makes white

// Pixels as bright as the threshold at their place become white. The pattern repeats in both directions.
struct Pattern {
    int size;
    uint8_t thresholds[16][16];
};

Pattern plain()
{
    return {1, {{whiteFrom}}};
}

// The recursive Bayer matrix. Its 0 becomes 1, so that black stays black.
Pattern bayer()
{
    Pattern pattern = {16, {}};
    for (int half = 1; half < 16; half *= 2)
        for (int y = 0; y < half; ++y)
            for (int x = 0; x < half; ++x) {
                const int value = 4 * pattern.thresholds[y][x];
                pattern.thresholds[y][x] = uint8_t(value);
                pattern.thresholds[y][x + half] = uint8_t(value + 2);
                pattern.thresholds[y + half][x] = uint8_t(value + 3);
                pattern.thresholds[y + half][x + half] = uint8_t(value + 1);
            }
    pattern.thresholds[0][0] = 1;
    return pattern;
}

const uint8_t dots45[6][6] = {{15, 9, 17, 32, 22, 30},  {7, 1, 3, 19, 35, 23}, {13, 5, 11, 27, 26, 33},
                              {31, 21, 29, 16, 10, 18}, {20, 36, 24, 8, 2, 4}, {28, 25, 34, 14, 6, 12}};
const uint8_t dots90[6][6] = {{30, 19, 13, 20, 31, 35}, {18, 8, 5, 9, 21, 29},    {12, 4, 1, 2, 10, 28},
                              {17, 7, 3, 6, 14, 27},    {26, 16, 11, 15, 22, 32}, {34, 25, 24, 23, 33, 36}};

// The screens count in 36 steps of brightness.
Pattern halftone(const uint8_t dots[6][6])
{
    Pattern pattern = {6, {}};
    for (int y = 0; y < 6; ++y)
        for (int x = 0; x < 6; ++x) {
            int grey = 0;
            while (grey * 1184292 >> 23 < dots[y][x])
                ++grey;
            pattern.thresholds[y][x] = uint8_t(grey);
        }
    return pattern;
}

Pattern findPattern(short dither)
{
    switch (dither) {
        case tvkDitherNone:
            return plain();
        case tvkDitherOrdered:
            return bayer();
        case tvkDitherHalftone90:
            return halftone(dots90);
        default:
            return halftone(dots45);
    }
}

TVK_FAST
void compareRow(const uint8_t* greys, const uint8_t* thresholds, uint8_t* white, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        white[x] = greys[x] >= thresholds[x];
}

void packRow(uint8_t* white, int pixels, uint8_t* bits)
{
    memset(white + pixels, 0, 7);
    for (int x = 0; x < pixels; x += 8)
        bits[x / 8] = tvkPackEight(white + x);
}

void applyPattern(const TVK_BITMAP& from, const Pattern& pattern, TVK_BITMAP& result)
{
    const int width = from.Width;
    std::vector<uint8_t> thresholds(size_t(pattern.size) * width);
    for (int y = 0; y < pattern.size; ++y)
        for (int x = 0; x < width; ++x)
            thresholds[size_t(y) * width + x] = pattern.thresholds[y][x % pattern.size];

    GreyRows greys(from);
    std::vector<uint8_t> white(size_t(width) + 7);
    for (int y = 0; y < from.Height; ++y) {
        compareRow(greys.row(y), &thresholds[size_t(y % pattern.size) * width], white.data(), width);
        packRow(white.data(), width, tvkRow(&result, y));
    }
}

// Error diffusion: three eighths to the right, three eighths down and a quarter down to the right.
void diffuse(const TVK_BITMAP& from, TVK_BITMAP& result)
{
    const int width = from.Width;
    GreyRows greys(from);
    std::vector<uint8_t> white(size_t(width) + 7);
    std::vector<int> fromAbove(size_t(width), 0);
    for (int y = 0; y < from.Height; ++y) {
        const uint8_t* const grey = greys.row(y);
        int right = 0, corner = 0;
        for (int x = 0; x < width; ++x) {
            const int wanted = grey[x] + fromAbove[size_t(x)] + right;
            white[size_t(x)] = wanted > 127;
            const int error = wanted > 127 ? wanted - 255 : wanted;
            right = error * 3 / 8;
            fromAbove[size_t(x)] = corner + right;
            corner = error / 4;
        }
        packRow(white.data(), width, tvkRow(&result, y));
    }
}

bool isBright(const TVK_BITMAP& picture, int index)
{
    Colour colours[256];
    tvkGetColours(picture, colours);
    return tvkLuminance(colours[index]) >= whiteFrom;
}

// Dithers between the two colours that best fit the picture, which preserves its contrast.
short diffuseColours(TVK_BITMAP* from, TVK_BITMAP* to)
{
    OwnedBitmap two;
    if (const short stop = tvkToColorsAdaptive(from, &two, 2, 1))
        return stop;
    // In a faded picture both can be dark, or both bright, which would give a blank page.
    const bool useful = isBright(two, 0) != isBright(two, 1);
    return tvkBuild(from, to, tvkTypeBit, from->Width, from->Height, [&](TVK_BITMAP& bits) {
        useful ? applyPattern(two, plain(), bits) : diffuse(*from, bits);
    });
}

}  // namespace

short tvkConvertToBits(TVK_BITMAP* from, TVK_BITMAP* to, short dither)
{
    if (from->Type == tvkTypeBit)
        return tvkCopy(from, to, nullptr);
    const bool diffused = dither == tvkDitherDiffusion;
    if (diffused && from->Type != tvkTypeGrey)
        return diffuseColours(from, to);
    return tvkBuild(from, to, tvkTypeBit, from->Width, from->Height, [&](TVK_BITMAP& bits) {
        diffused ? diffuse(*from, bits) : applyPattern(*from, findPattern(dither), bits);
    });
}
