// Saturation by a power law: the strongest channel stays, and the weakest one's share of it is raised to a
// power.
#include <cmath>
#include <vector>

#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/recolour.h"

namespace {

// The straight line on which the channels of a colour move, the same for all colours with these extremes.
struct Line {
    double start = -1, slope = 0;  // negative until it is needed
};

Line lineOf(int least, int most, double power)
{
    const double share = std::pow(double(least) / most, power), top = most + 1 - 1 / 65536.0;
    return {top * share, top * (1 - share) / (most - least)};
}

size_t pairsBelow(int most)
{
    return size_t(most * (most - 1) / 2);
}

}  // namespace

short tvkGammasat(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double power)
{
    if (!(power >= 0))
        return tvkUnsuitable;
    if (from->Type == tvkTypeGrey)
        return tvkLeaveAsItIs(from, to, rect);
    return tvkCatch([&] {
        std::vector<Line> lines(pairsBelow(256));
        return tvkRecolour(from, to, rect, Pixels::Rgb, [&](Rgb old) {
            const int least = old.least(), most = old.most();
            if (least == most || least == 0)
                return old;
            Line& line = lines[pairsBelow(most) + size_t(least)];
            if (line.start < 0)
                line = lineOf(least, most, power);
            const auto moved = [&](int level) { return int(line.start + line.slope * (level - least)); };
            return Rgb{moved(old.red), moved(old.green), moved(old.blue)};
        });
    });
}
