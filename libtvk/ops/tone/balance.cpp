// Shifts the balance of red, green and blue.
#include "libtvk/ops/frame/frame.h"
#include "libtvk/ops/frame/lut.h"

namespace {

// The fraction of a stage's amount that applies at a level. For negative amounts the curves are mirrored.
double outerShare(int level)
{
    // Rises from 0.075 at level 0 through 0.575 at 16 to about 1.02 at 255, so black hardly moves
    // under a positive amount.
    return 1.075 - 1 / (level / 16.0 + 1);
}

double middleShare(int level)
{
    // Peaks at 0.667 for level 127 and falls to 0 at levels 0 and 254.
    const double distance = (level - 127) / 127.0;
    return 0.667 * (1 - distance * distance);
}

int afterStage(int level, int amount, double (*share)(int))
{
    // A negative amount looks its share up at 255 - level: with outerShare, 100 takes 16 to 73 and
    // -100 takes 239 to 181.
    return int(std::clamp(level + amount * share(amount > 0 ? level : 255 - level), 0.0, 255.0));
}

Lut stagesLut(const TVK_BALANCE& balance, int channel)
{
    return tvkLutOf([&](int level) {
        // Each stage starts from the whole, limited level that the one before it returned, so
        // their order matters.
        level = afterStage(level, balance.Shadows[channel], outerShare);
        level = afterStage(level, balance.Midtones[channel], middleShare);
        return afterStage(level, balance.Highlights[channel], outerShare);
    });
}

Lut gainLut(int64_t amount)
{
    // The 64-bit amount keeps the product from overflowing. An amount of 51 takes 100 to 120.
    return tvkLutOf([&](int level) { return level + level * amount / 255; });
}

// Black and white stay, the middle moves most.
Lut bulgeLut(int64_t amount, int divisor)
{
    return tvkLutOf([&](int level) { return level + amount * level * (255 - level) / divisor; });
}

}  // namespace

short tvkBalance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const int amounts[3])
{
    return tvkApplyLuts(from, to, rect, gainLut(amounts[0]), gainLut(amounts[1]), gainLut(amounts[2]));
}

short tvkBalanceEx(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const TVK_BALANCE* balance)
{
    return tvkApplyLuts(from, to, rect, stagesLut(*balance, 0), stagesLut(*balance, 1),
                        stagesLut(*balance, 2));
}

void computeBalanceLut(const TVK_BALANCE* balance, unsigned char tables[768], int fresh)
{
    for (int channel = 0; channel < 3; ++channel)
        tvkStoreLut(stagesLut(*balance, channel), tables + 256 * channel, fresh);
}

short tvkTemperature(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount)
{
    // With this divisor bulgeLut does not fold back for amounts from -100 to 100. At 100, level
    // 127 becomes 190 in the first table, 142 in the second and 64 in the third.
    const int full = 100 * 255;
    return tvkWith(Pixels::Rgb, from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        return tvkApplyLuts(source, target, rect, bulgeLut(amount, full),
                            bulgeLut(std::max(amount, 0), 4 * full), bulgeLut(-int64_t(amount), full));
    });
}
