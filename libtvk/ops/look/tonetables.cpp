/*
 * Builds three tables of 256 entries, for red, green and blue, that hold a chain of tone changes.
 * Each change rewrites m_levels in place and returns the object, so calls can be chained and their
 * order matters. Levels and curves reach the chosen channels through a shared helper, while the
 * other changes are given the whole array. The numbered curves start from fresh tables and set one
 * channel at a time from fixed points.
 */
#include "libtvk/ops/look/tonetables.h"

#include <cmath>

#include "libtvk/ops/compose/blendmodes.h"
#include "libtvk/ops/frame/lut.h"

ToneTables::ToneTables()
{
    // The cast wraps at 256, so entries 0, 256 and 512 all start a new ramp from 0.
    for (size_t i = 0; i < sizeof m_levels; ++i)
        m_levels[i] = uint8_t(i);
}

template <class Change>
ToneTables& ToneTables::each(Channels channels, const Change& change)
{
    for (int channel = 0; channel < 3; ++channel)
        if (channels >> channel & 1)
            change(m_levels + 256 * channel);
    return *this;
}

ToneTables& ToneTables::levels(Channels channels, Range input, double gamma, Range output)
{
    const Lut lut = tvkLutOf([&](int level) {
        // Limiting comes before the power, which must not get a negative base. The ends of the
        // input range must differ. With input 50 to 200 and gamma 2, level 125 is stretched to 127
        // and bent to 180.
        const int stretched = tvkLimitToByte((level - input.low) * 255 / (input.high - input.low));
        const int bent = int(std::pow(stretched / 255.0, 1 / gamma) * 255 + 0.5);
        return bent * (output.high - output.low) / 255 + output.low;
    });
    return each(channels, [&](unsigned char* table) { tvkStoreLut(lut, table, false); });
}

ToneTables& ToneTables::curve(Channels channels, std::initializer_list<int> points)
{
    return each(channels, [&](unsigned char* table) {
        // Two numbers make one point, so the count is half the size.
        computeCurveLut(points.begin(), int(points.size() / 2), table, false);
    });
}

ToneTables& ToneTables::adjust(int brightness, int contrast, double gamma)
{
    computeAdjustLutAll(m_levels, brightness, contrast, false, gamma);
    return *this;
}

ToneTables& ToneTables::balance(const TVK_BALANCE& balance)
{
    computeBalanceLut(&balance, m_levels, false);
    return *this;
}

ToneTables& ToneTables::exposure(int amount)
{
    unsigned char exposed[768];
    tvkGetExposureLut(amount, exposed, true);
    // A level is a byte, so just the first 256 exposed entries are read, and all three channels
    // share them. Looking up the old output puts the exposure after the earlier changes.
    for (unsigned char& level : m_levels)
        level = exposed[level];
    return *this;
}

ToneTables& ToneTables::multiply(const Rgb& colour)
{
    const int layer[] = {colour.red, colour.green, colour.blue};
    for (size_t i = 0; i < sizeof m_levels; ++i) {
        // i / 256 picks the colour's component: entry 300 is green for input 44.
        const int product = tvkBlendedLevel(tvkBlendMultiply, m_levels[i], layer[i / 256]);
        m_levels[i] = uint8_t(tvkWeighedLevel(m_levels[i], product, 255));
    }
    return *this;
}

ToneTables tvkNumberedCurve(int number)
{
    // The red, green and blue outputs for the inputs 0, 64, 128, 192 and 255.
    static const int outputs[][3][5] = {
        {{0, 77, 170, 229, 255}, {0, 77, 170, 229, 255}, {0, 77, 170, 229, 255}},
        {{81, 96, 164, 225, 225}, {57, 61, 126, 190, 255}, {64, 64, 139, 212, 212}},
        {{0, 75, 166, 222, 255}, {0, 53, 145, 213, 253}, {0, 41, 129, 203, 247}},
        {{36, 71, 123, 185, 254}, {0, 64, 128, 191, 254}, {0, 79, 152, 210, 254}},
        {{0, 102, 203, 237, 249}, {0, 68, 152, 226, 255}, {0, 0, 94, 219, 255}},
        {{0, 39, 128, 216, 255}, {0, 39, 128, 216, 255}, {0, 39, 128, 216, 255}},
        {{0, 26, 157, 226, 255}, {0, 83, 147, 205, 231}, {65, 105, 146, 183, 208}},
        {{22, 104, 168, 199, 254}, {22, 86, 160, 201, 254}, {32, 83, 141, 186, 254}},
        {{11, 83, 185, 236, 253}, {39, 109, 182, 225, 246}, {90, 137, 176, 203, 226}},
    };
    ToneTables tables;
    for (int channel = 0; channel < 3; ++channel) {
        // The number must be from 1 to 9, as it indexes the rows directly. Number 2 gives red the
        // points 0 to 81, 64 to 96 and so on.
        const int* const y = outputs[number - 1][channel];
        tables.curve(ToneTables::Channels(1 << channel),
                     {0, y[0], 64, y[1], 128, y[2], 192, y[3], 255, y[4]});
    }
    return tables;
}
