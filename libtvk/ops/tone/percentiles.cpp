// Stretches or moves the range of luminance between two percentiles.
#include "libtvk/ops/tone/percentiles.h"

#include "libtvk/ops/frame/lut.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/tone/histogram.h"

namespace {

// Widens the range until stretching it to 0..255 needs at most `factor`. Each end moves in proportion to the
// room beyond it.
LevelRange widened(const LevelRange& levels, float factor)
{
    const int width = levels.high - levels.low;
    // The range is already wide enough if stretching it needs no more than the factor. With a
    // factor of at least 1, a full width of 255 returns here too, so the room below is not 0.
    if (width <= 0 || factor >= 255.f / float(width))
        return levels;
    // For levels 100 to 150 and a factor of 2, the room is 205 and the extra width 77. The low end
    // moves down by 38 and the high end up by 39, which gives 62 to 189.
    const double room = 255 - width, extra = int(255 / factor - float(width));
    return {levels.low - int(levels.low / room * extra + 0.5),
            levels.high + int((255 - levels.high) / room * extra + 0.5)};
}

short correct(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white,
              std::optional<float> expansionLimit, const std::function<Lut(LevelRange)>& correction)
{
    const auto isPercent = [](double value) { return value >= 0 && value <= 100; };
    // The percentages are tested for being inside the range, so that NaN is refused as well.
    if (!isPercent(black) || !isPercent(white) || from->Type & (tvkTypeBit | tvkTypeCmyk))
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        const LevelRange levels = histogramLevels(*source, {{{}, black}, {{}, white}, expansionLimit});
        // The ends have crossed, as they can when the two percentages together exceed 100.
        if (levels.low > levels.high)
            return tvkUnsuitable;
        // A single level has no width to stretch, and the normalising correction would divide by
        // 0.
        if (levels.low == levels.high)
            return tvkLeaveAsItIs(source, target, nullptr);
        return tvkApplyLut(source, target, nullptr, correction(levels).data());
    });
}

}  // namespace

LevelRange histogramLevels(const TVK_BITMAP& picture, const LevelRequest& request)
{
    const Histogram histogram = tvkLuminanceHistogram(picture);
    const auto levelOf = [&](const LevelRequest::End& end, int (Histogram::*walk)(int64_t) const) {
        if (end.level && !end.percent)
            return *end.level;
        // The percentage becomes a number of pixels: 5 percent of 2000 pixels is 100. An end with
        // neither level nor percentage walks with a count of 0.
        const int found =
            (histogram.*walk)(int64_t(double(histogram.total()) * end.percent.value_or(0) / 100));
        return std::min(found, end.level.value_or(found));
    };
    const LevelRange levels = {levelOf(request.black, &Histogram::levelFromBlack),
                               levelOf(request.white, &Histogram::levelFromWhite)};
    return request.expansionLimit ? widened(levels, *request.expansionLimit) : levels;
}

short tvkNormaliseHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double expansion)
{
    // The expansion is the percentage by which contrast may grow: 50 allows a factor of 1.5. Zero
    // and negative values mean no limit.
    const auto limit = expansion > 0.0001 ? std::optional(float(expansion / 100 + 1)) : std::nullopt;
    return correct(from, to, black, white, limit, [&](LevelRange levels) {
        const int width = levels.high - levels.low;
        // Adding half the width rounds to the nearest level. For 50 to 150, level 50 becomes 0,
        // level 100 becomes 12800 / 100 = 128 and level 150 becomes 255.
        return tvkLutOf([&](int level) { return (width / 2 + 255 * (level - levels.low)) / width; });
    });
}

short tvkAlignHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double target)
{
    return correct(from, to, black, white, {}, [&](LevelRange levels) {
        const int wanted = target > 0 ? int(std::min(target, 1.0) * 255) : 0;
        // Moves the middle of the range to the wanted level, but no further than the ends of
        // 0..255 allow. For 100 to 200 and a target of 1, the wanted shift of 105 is cut to 55, so
        // that contrast within the range survives.
        const int shift = std::clamp(wanted - (levels.low + levels.high) / 2, -levels.low, 255 - levels.high);
        return tvkLutOf([&](int level) { return level + shift; });
    });
}
