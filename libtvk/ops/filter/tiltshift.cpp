// A blur that grows with the distance from a line: one pass along the line, and one across it.
#include <algorithm>
#include <cmath>

#include "libtvk/api/filter.h"
#include "libtvk/ops/frame/frame.h"

namespace {

struct Direction {
    double x, y;  // of length 1
};

struct Focus {
    double x, y;  // a point of the line
    Direction across;
    int radius, width;

    // How far the blur reaches from this pixel: 0 on the line, rising smoothly to radius at the
    // distance width and staying there. With radius 30 and width 100, a distance of 50 gives (3 -
    // 1) * 0.25 * 30 = 15. The dot product is a distance only because across has length 1.
    double reachAt(int column, int row) const
    {
        const double distance = std::abs((column - x) * across.x + (row - y) * across.y);
        const double share = std::min(distance / width, 1.0);
        return (3 - 2 * share) * share * share * radius;
    }
};

const int tapsEachWay = 30;

void TiltShiftPass(const TVK_BITMAP& source, TVK_BITMAP& result, const Focus& focus,
                   const Direction& direction)
{
    int places[3], alpha;
    GetComponentIndex(&source, &places[0], &places[1], &places[2], &alpha);
    const auto pixelAt = [](const TVK_BITMAP& picture, int x, int y) {
        return tvkRow(&picture, tvkSeenRow(picture, y)) + ptrdiff_t(x) * picture.BytePerPixel;
    };
    for (int y = 0; y < source.Height; ++y)
        for (int x = 0; x < source.Width; ++x) {
            // The number of taps is fixed, so a longer reach spreads them further apart instead of
            // adding more.
            const double step = focus.reachAt(x, y) / tapsEachWay;
            int sums[3] = {}, total = 0;
            for (int tap = 1 - tapsEachWay; tap < tapsEachWay; ++tap) {
                const double column = x + tap * step * direction.x, row = y + tap * step * direction.y;
                // Positions between -1 and 0 still count, because the cast to int cuts them to 0.
                if (column <= -1 || column >= source.Width || row <= -1 || row >= source.Height)
                    continue;
                const unsigned char* const sample = pixelAt(source, int(column), int(row));
                // Weights run 1, 2, up to 30 at the pixel itself and back down. That middle tap is
                // always inside the picture, so total is at least 30 and the division below is
                // defined.
                const int weight = tapsEachWay - std::abs(tap);
                for (int channel = 0; channel < 3; ++channel)
                    sums[channel] += weight * sample[places[channel]];
                total += weight;
            }
            unsigned char* const pixel = pixelAt(result, x, y);
            for (int channel = 0; channel < 3; ++channel)
                pixel[places[channel]] = (unsigned char)(sums[channel] / total);
        }
}

}  // namespace

short tvkTiltShift(TVK_BITMAP* from, TVK_BITMAP* to, int x1, int y1, int x2, int y2, int radius, int width)
{
    // Subtracting as doubles avoids overflow for points far apart.
    const double dx = double(x2) - x1, dy = double(y2) - y1, length = std::hypot(dx, dy);
    if (length == 0 || width < 1 || from->Type & (tvkTypeBit | tvkTypeCmyk))
        return tvkUnsuitable;
    const Direction along = {dx / length, dy / length};
    // Across is along turned by a quarter: for a line from (0, 0) to (10, 0), along is (1, 0) and
    // across is (0, 1).
    const Focus focus = {double(x1), double(y1), {-along.y, along.x}, radius, width};
    return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        // Both begin as copies, which keeps alpha.
        OwnedBitmap half;
        if (const short stop = tvkCopy(source, &half, nullptr))
            return stop;
        // A pass reads neighbours of the pixel it writes, so it needs two separate pictures. The
        // first goes from source to half, the second from half to the result.
        TiltShiftPass(*source, half, focus, along);
        return tvkChange(source, target, nullptr, Pixels::AsStored, [&](TVK_BITMAP& result, const Area&) {
            TiltShiftPass(half, result, focus, focus.across);
        });
    });
}
