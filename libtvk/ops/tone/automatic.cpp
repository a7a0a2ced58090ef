// Corrections that take their table from the picture's histogram.
#include <cmath>

#include "libtvk/ops/frame/frame.h"
#include "libtvk/ops/frame/lut.h"
#include "libtvk/ops/tone/histogram.h"

namespace {

typedef std::function<Lut(const Histogram&)> Correction;

// Each channel gets a table from its own histogram, so the balance between the channels can
// change. The histograms cover the whole picture; rect only goes to the step that applies the
// tables.
short correctChannels(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Correction& correction)
{
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        const auto [red, green, blue] = tvkChannelHistograms(*source);
        return tvkApplyLuts(source, target, rect, correction(red), correction(green), correction(blue));
    });
}

// Makes a single table, from the luminance of the whole picture.
short correctLuminance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Correction& correction)
{
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        return tvkApplyLut(source, target, rect, correction(tvkLuminanceHistogram(*source)).data());
    });
}

struct Range {
    int low, high;

    bool isFlat() const { return low >= high; }
};

Range fullRange(const Histogram& histogram)
{
    return {histogram.levelFromBlack(1), histogram.levelFromWhite(1)};
}

// The range after clipping 0.1% of the pixels at each end, or the full range if that would leave only one
// level.
Range mainRange(const Histogram& histogram)
{
    // With 5000 pixels cut is 5, and the range starts at the 6th darkest. Below 1000 pixels
    // nothing is clipped.
    const int64_t cut = histogram.total() / 1000;
    const Range range = {histogram.levelFromBlack(cut + 1), histogram.levelFromWhite(cut + 1)};
    return range.isFlat() ? fullRange(histogram) : range;
}

Lut stretchLut(const Range& range)
{
    // A range from 50 to 200 takes level 125 to 75 * 255 / 150 = 127. A flat range would divide by
    // zero, so it leaves the levels as they are.
    return tvkLutOf([&](int level) {
        return range.isFlat() ? level : (level - range.low) * 255 / (range.high - range.low);
    });
}

Lut autoLevelsLut(const Histogram& histogram)
{
    return stretchLut(mainRange(histogram));
}

// Moves the range to the middle and widens it from there.
Lut autoContrastLut(const Histogram& histogram)
{
    const Range range = mainRange(histogram);
    // For 60 to 180, margin is 67 and shift 8: level 60 becomes 68 and then 2, level 180 becomes
    // 188 and then 255. The divisor is the width of the range or one more, so it is above 0 unless
    // the range is flat.
    const int margin = (range.low - range.high + 255) / 2, shift = 128 - (range.low + range.high) / 2;
    return tvkLutOf([&](int level) {
        return range.isFlat() ? level
                              : (std::clamp(level + shift, 0, 255) - margin) * 255 / (255 - 2 * margin);
    });
}

Lut equalizeLut(const Histogram& histogram)
{
    const bool isFlat = fullRange(histogram).isFlat();
    const int64_t aboveBlack = histogram.total() - histogram.counts[0];
    // Starting below zero by the number of black pixels keeps level 0 at 0. With 10 pixels at 0,
    // 30 at 100 and 60 at 200, level 100 gives 30 * 255 / 90 = 85. The running sum needs the
    // levels in rising order.
    int64_t passed = -histogram.counts[0];
    return tvkLutOf([&](int level) {
        passed += histogram.counts[size_t(level)];
        return isFlat ? level : passed * 255 / aboveBlack;
    });
}

}  // namespace

short tvkNormalize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return correctChannels(from, to, rect,
                           [](const Histogram& histogram) { return stretchLut(fullRange(histogram)); });
}

short tvkAutoLevels(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return correctChannels(from, to, rect, autoLevelsLut);
}

short tvkAutoLevels2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return correctLuminance(from, to, rect, autoLevelsLut);
}

short tvkAutoContrast(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return correctLuminance(from, to, rect, autoContrastLut);
}

short tvkEqualize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return correctChannels(from, to, rect, equalizeLut);
}

short tvkEqualizeOnLuminance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return correctLuminance(from, to, rect, equalizeLut);
}

short tvkWhiteBalance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double clip)
{
    // Written this way round, the test also refuses NaN.
    if (!(clip >= 0 && clip <= 0.5))
        return tvkUnsuitable;
    return correctChannels(from, to, rect, [&](const Histogram& histogram) {
        if (fullRange(histogram).isFlat())
            return stretchLut({});
        const int64_t total = histogram.total();
        const double cut = clip * double(total);
        // Both ends are counted from black. For 1050 pixels and clip 0.01, cut is 10.5, which
        // gives pixels 11 and 1040. At clip 0.5 both ends are the same pixel, and the levels stay
        // unchanged.
        return stretchLut({histogram.levelFromBlack(int64_t(std::ceil(cut))),
                           histogram.levelFromBlack(total - int64_t(cut))});
    });
}
