// Brightness, contrast and gamma, and other tables that follow from a formula.
#include <cmath>

#include "libtvk/ops/frame/lut.h"

namespace {

template <class Function>
short applyFormula(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Function& function)
{
    return tvkApplyLut(from, to, rect, tvkLutOf(function).data());
}

// A positive amount stretches the levels from amount to 255 - amount over the full range, and a
// negative one does the reverse. With 50, level 205 becomes 255; with -50, 255 becomes 205.
int withContrast(int level, int amount)
{
    // At 128 the divisor below would turn negative.
    amount = std::clamp(amount, -127, 127);
    const double value = amount <= 0 ? level * (2 * amount + 255.0) / 255 - amount
                                     : (level - amount) * 255.0 / (255.0 - 2 * amount);
    return std::clamp(int(value), 0, 255);
}

double withGamma(int level, double gamma)
{
    // The added half makes truncation round to nearest: level 64 with gamma 2 gives 128.25, so
    // 128.
    return std::pow(level / 255.0, 1 / gamma) * 255 + 0.5;
}

Lut adjustLut(int brightness, int contrast, double gamma)
{
    const bool hasGamma = gamma > 1.0001 || gamma < 0.9999;
    // A shift of 255 already reaches black or white from any level, and the limit keeps the sum
    // below from overflowing.
    brightness = std::clamp(brightness, -255, 255);
    return tvkLutOf([&](int level) {
        level = withContrast(std::clamp(level + brightness, 0, 255), contrast);
        return hasGamma ? withGamma(level, gamma) : level;
    });
}

Lut fadeLut(int amount)
{
    // Limiting comes before abs, which has no result for the smallest int. The table counts in
    // half levels to lose less to truncation: amount 51 takes 100 to (200 + 62) / 2 = 131.
    const int share = std::abs(std::clamp(amount, -255, 255)), twiceTarget = amount > 0 ? 510 : 0;
    return tvkLutOf([&](int level) { return (2 * level + (twiceTarget - 2 * level) * share / 255) / 2; });
}

}  // namespace

short tvkLevels(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int low, int high)
{
    return applyFormula(from, to, rect, [&](int64_t level) {
        // The division runs only for low < level < high, so its divisor is at least 2. With 50 and
        // 200, level 100 gives 85. If low is not below high, this is a threshold at low.
        return level <= low ? 0 : level >= high ? 255 : (level - low) * 255 / (int64_t(high) - low);
    });
}

short tvkBrightness(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount)
{
    return tvkAdjust(from, to, rect, amount, 0, 1);
}

short tvkContrast(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount)
{
    return tvkAdjust(from, to, rect, 0, amount, 1);
}

short tvkGamma(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double gamma)
{
    return tvkAdjust(from, to, rect, 0, 0, gamma);
}

short tvkAdjust(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int brightness, int contrast,
                double gamma)
{
    // Written so that NaN is refused too.
    if (!(gamma > 0))
        return tvkUnsuitable;
    return tvkApplyLut(from, to, rect, adjustLut(brightness, contrast, gamma).data());
}

short tvkContraBrightness(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount)
{
    return tvkApplyLut(from, to, rect, fadeLut(amount).data());
}

short tvkLog(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return applyFormula(from, to, rect, [](int level) { return std::log2(level + 1) * 255 / 8; });
}

short tvkSolarize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int threshold)
{
    return applyFormula(from, to, rect, [&](int level) { return level <= threshold ? level : 255 - level; });
}

short tvkSolarize2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return applyFormula(from, to, rect, [](int level) { return std::abs(2 * level - 256); });
}

short tvkPosterize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int levels)
{
    // One level would divide by zero in step, and more than 256 would make width 0.
    if (levels < 2 || levels > 256)
        return tvkUnsuitable;
    const int width = 256 / levels, step = 255 / (levels - 1);
    return applyFormula(from, to, rect, [&](int level) {
        const int band = level / width;
        // The test sends the top to 255 even where 256 is not a multiple of levels. For 3 levels,
        // width is 85 and step 127: bands 0 and 1 give 0 and 127, band 2 and the lone level 255 in
        // band 3 give 255.
        return band * width + step >= 256 ? 255 : band * step;
    });
}

void computeAdjustLut(unsigned char table[256], int brightness, int contrast, int fresh, double gamma)
{
    tvkStoreLut(adjustLut(brightness, contrast, gamma), table, fresh);
}

void computeAdjustLutAll(unsigned char tables[768], int brightness, int contrast, int fresh, double gamma)
{
    for (int channel = 0; channel < 3; ++channel)
        computeAdjustLut(tables + 256 * channel, brightness, contrast, fresh, gamma);
}

void tvkGetAdjustLut(unsigned char table[256], int brightness, int contrast, double gamma)
{
    computeAdjustLut(table, brightness, contrast, true, gamma);
}

void tvkContraBrightnessLut(unsigned char table[256], int amount)
{
    tvkStoreLut(fadeLut(amount), table, true);
}

void tvkSetLut(unsigned char* table, int count, int levels)
{
    // Spreads 0 to levels - 1 evenly: 5 entries with 256 levels get 0, 63, 127, 191, 255. A single
    // entry gets 0 without a division by zero.
    for (int i = 0; i < count; ++i)
        table[i] = (unsigned char)(i * (levels - 1) / std::max(count - 1, 1));
}
