// Blurs along a line.
#include <cmath>
#include <map>
#include <vector>

#include "libtvk/api/compose.h"
#include "libtvk/api/filter.h"
#include "libtvk/ops/frame/premultiply.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/steps.h"

namespace {

// At most 30000 * 255 = 7,650,000, below the 2^24 up to which a float holds every integer.
const int longestDistance = 30000;  // its sums still divide exactly as floats

// The weight of each neighbour, keyed by its offset (right, down).
typedef std::map<std::pair<int, int>, int> Samples;

// Walks the line in steps of one pixel and rounds each position down to a whole offset. Steps that
// land on the same pixel raise its weight: at 45 degrees, steps 3 and 4 lie 2.12 and 2.83 along
// both axes and share the offset (2, -3). The weights add up to distance.
Samples samplesAlong(int angle, int distance)
{
    // At 180 degrees the computed sine is slightly above 0, and without the trifle rounding down
    // would move the samples one row up.
    const double radians = angle * M_PI / 180, trifle = 1e-6;  // keeps straight lines in their row or column
    Samples samples;
    for (int i = 0; i < distance; ++i)
        ++samples[{int(std::floor(i * std::cos(radians) + trifle)),
                   int(std::floor(trifle - i * std::sin(radians)))}];
    return samples;
}

// The samples to add and subtract to turn the previous row's sums into this row's. For a steep line most
// cancel.
Samples changeByRow(const Samples& samples)
{
    // A sample of the previous row lies one row higher as seen from this row, hence the
    // subtraction at offset.second - 1. For 10 samples straight up, only +1 at (0, 0) and -1 at
    // (0, -10) remain.
    Samples change = samples;
    for (const auto& [offset, count] : samples) {
        const std::pair above(offset.first, offset.second - 1);
        if ((change[above] -= count) == 0)
            change.erase(above);
    }
    return change;
}

TVK_FAST
void addBytes(int* __restrict sums, int* __restrict counts, const uint8_t* bytes, int length, int times)
{
    // A negative weight takes a sample out again, from the sum and from the count alike.
    for (int i = 0; i < length; ++i) {
        sums[i] += times * bytes[i];
        counts[i] += times;
    }
}

TVK_FAST
void divide(const int* sums, const int* counts, int length, uint8_t* __restrict means)
{
    for (int i = 0; i < length; ++i)
        means[i] = uint8_t(tvkQuotient(sums[i], counts[i]));
}

// Samples outside the picture do not count. The pixel itself always does.
void average(const TVK_BITMAP& from, const Samples& samples, TVK_BITMAP& to)
{
    const int size = from.BytePerPixel, length = from.Width * size;
    const Samples change = changeByRow(samples);
    std::vector<int> sums, counts;
    for (int y = 0; y < from.Height; ++y) {
        // Carrying sums over pays only if it takes fewer additions. A horizontal line of 10
        // samples would need 20 changes, so its sums are built afresh for each row.
        const bool goesOn = y > 0 && change.size() < samples.size();
        if (!goesOn) {
            sums.assign(size_t(length), 0);
            counts.assign(size_t(length), 0);
        }
        for (const auto& [offset, times] : goesOn ? change : samples) {
            // For a shift of -6 bytes, writing starts at byte 6 and reading at byte 0, so both
            // stay inside the row.
            const int shift = offset.first * size, row = y + offset.second, start = std::max(-shift, 0);
            // A sample being removed is tested against the same picture row as when it was added,
            // so skipped rows never unbalance the sums.
            if (row >= 0 && row < from.Height && std::abs(shift) < length)
                addBytes(sums.data() + start, counts.data() + start,
                         tvkRow(&from, tvkSeenRow(from, row)) + start + shift, length - std::abs(shift),
                         times);
        }
        // No count is 0, because step 0 of the line always yields the offset (0, 0).
        divide(sums.data(), counts.data(), length, tvkRow(&to, tvkSeenRow(to, y)));
    }
}

}  // namespace

short tvkMotionBlur(TVK_BITMAP* from, TVK_BITMAP* to, int angle, int distance)
{
    Steps steps(from);
    steps.in(Pixels::Colours);
    int red, green, blue, alpha;
    GetComponentIndex(steps.picture(), &red, &green, &blue, &alpha);
    const auto withAlpha = [&](const auto& changeRow) {
        if (steps.picture()->Type & tvkAlphaTypes)
            steps.then(tvkChange, nullptr, Pixels::Colours, [&](TVK_BITMAP& picture, const Area&) {
                for (int y = 0; y < picture.Height; ++y)
                    changeRow(tvkRow(&picture, y), picture.Width);
            });
    };
    const uint8_t hidden[4] = {};
    // Colours are weighted by alpha before averaging, so that transparent pixels do not bleed into
    // their neighbours. The matching unpremultiply has to follow the blur.
    withAlpha([&](uint8_t* row, int count) { tvkPremultiply(row, alpha, count); });
    steps.then(tvkRedraw, nullptr, Pixels::Colours,
               [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area&) {
                   average(source, samplesAlong(angle, std::clamp(distance, 1, longestDistance)), result);
               });
    withAlpha([&](uint8_t* row, int count) { tvkUnpremultiply(row, alpha, count, hidden); });
    return steps.handOver(to);
}

short tvkQuickMotionBlur(TVK_BITMAP* from, TVK_BITMAP* to, int angle, int distance)
{
    const int half = 128;
    const float across = float(std::cos(angle * M_PI / 180)), down = -float(std::sin(angle * M_PI / 180));
    Steps steps(from);
    if (from->Type != tvkTypeBit)
        steps.in(Pixels::Colours);
    // The step doubles, so a distance of 9 takes four passes, with steps 1, 2, 4 and 8. In 64 bits
    // the doubling cannot overflow before it passes the largest distance.
    for (int64_t step = 1; step < distance; step *= 2)
        steps.change([&](TVK_BITMAP* picture) {
            return tvkBitblt(from, nullptr, picture, int(float(step) * across), int(float(step) * down), half,
                             false);
        });
    return steps.handOver(to);
}
