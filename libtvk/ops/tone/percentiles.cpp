// Stretches or moves the range of luminance between two percentiles.
#include "libtvk/ops/frame/lut.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/tone/histogram.h"

namespace {

struct Levels {
    int low, high;
};

Levels histogramLevels(const TVK_BITMAP& picture, double blackPercent, double whitePercent)
{
    const Histogram histogram = tvkLuminanceHistogram(picture);
    const double total = double(histogram.total());
    return {histogram.levelFromBlack(int64_t(total * blackPercent / 100)),
            histogram.levelFromWhite(int64_t(total * whitePercent / 100))};
}

// So wide that stretching it takes no more than the factor. Each end gives way by its share of the room.
Levels widened(const Levels& levels, float factor)
{
    const int width = levels.high - levels.low;
    if (factor >= 255.f / float(width))
        return levels;
    const double room = 255 - width, extra = int(255 / factor - float(width));
    return {levels.low - int(levels.low / room * extra + 0.5),
            levels.high + int((255 - levels.high) / room * extra + 0.5)};
}

short correct(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white,
              const std::function<Lut(Levels)>& correction)
{
    const auto isPercent = [](double value) { return value >= 0 && value <= 100; };
    if (!isPercent(black) || !isPercent(white) || from->Type & (tvkTypeBit | tvkTypeCmyk))
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        const Levels levels = histogramLevels(*source, black, white);
        if (levels.low > levels.high)
            return tvkUnsuitable;
        if (levels.low == levels.high)
            return tvkLeaveAsItIs(source, target, nullptr);
        return tvkApplyLut(source, target, nullptr, correction(levels).data());
    });
}

}  // namespace

short tvkNormaliseHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double expansion)
{
    return correct(from, to, black, white, [&](Levels levels) {
        if (expansion > 0.0001)
            levels = widened(levels, float(expansion / 100 + 1));
        const int width = levels.high - levels.low;
        return tvkLutOf([&](int level) { return (width / 2 + 255 * (level - levels.low)) / width; });
    });
}

short tvkAlignHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double target)
{
    return correct(from, to, black, white, [&](Levels levels) {
        const int wanted = target > 0 ? int(std::min(target, 1.0) * 255) : 0;
        const int shift = std::clamp(wanted - (levels.low + levels.high) / 2, -levels.low, 255 - levels.high);
        return tvkLutOf([&](int level) { return level + shift; });
    });
}
