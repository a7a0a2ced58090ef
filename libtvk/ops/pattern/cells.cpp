// A mosaic of cells around random seeds.
#include <vector>

#include "libtvk/api/pattern.h"
#include "libtvk/ops/frame/random.h"
#include "libtvk/ops/frame/recolour.h"

namespace {

// The distance to a seed in the upper 32 bits and the seed's number in the lower: the smallest claim wins a
// pixel.
typedef uint64_t Claim;
// An unclaimed pixel must lose to every real claim, yet still have room for an added step without
// overflow. Bit 63 does both, as it stands for a distance of 2^31 steps.
const Claim oneStep = Claim(1) << 32, unclaimed = Claim(1) << 63;

// With Manhattan distances, two sweeps from opposite corners are enough.
std::vector<Claim> claimPixels(const TVK_BITMAP& picture, int count)
{
    const size_t width = size_t(picture.Width);
    std::vector<Claim> claims(width * size_t(picture.Height), unclaimed);
    Random random(picture);
    for (int seed = 0; seed < count; ++seed) {
        const size_t x = size_t(random.below(picture.Width)), y = size_t(random.below(picture.Height));
        // A new seed claims its pixel at distance 0. If two seeds fall on the same pixel, the
        // lower number keeps it and the other may end up with no pixels.
        claims[y * width + x] = std::min(claims[y * width + x], Claim(seed));
    }
    for (int sweep = 0; sweep < 2; ++sweep) {
        // Each pixel takes the best of its own claim and those of its left and upper neighbours,
        // one step further away. Seed 2 thus spreads to the right as 2, oneStep + 2, 2 * oneStep +
        // 2. The test against start stops claims from leaking in from the end of the previous row.
        for (size_t start = 0; start < claims.size(); start += width)
            for (size_t i = start; i < start + width; ++i)
                claims[i] = std::min({claims[i], (i > start ? claims[i - 1] : unclaimed) + oneStep,
                                      (start > 0 ? claims[i - width] : unclaimed) + oneStep});
        // Reversing turns the picture by half a turn, so the second sweep covers the right and
        // lower neighbours. The second reversal restores the order.
        std::reverse(claims.begin(), claims.end());
    }
    return claims;
}

// Holds sums and a pixel count during the first pass, then the mean colour for the second.
struct Cell {
    int64_t red, green, blue, pixels;
};

void paintCells(TVK_BITMAP& picture, const Area& area, int count)
{
    const std::vector<Claim> claims = claimPixels(picture, count);
    std::vector<Cell> cells(static_cast<size_t>(count));
    const auto eachPixelIn = [&](const auto& visit) {
        tvkEachRow(picture, area, [&](uint32_t* row, int y) {
            // The remainder strips the distance and leaves the seed number. The area must span the
            // whole picture, because claims are laid out by its full width.
            for (int x = 0; x < area.width; ++x)
                visit(row[x], cells[claims[size_t(y) * size_t(area.width) + size_t(x)] % oneStep]);
        });
    };
    eachPixelIn([](uint32_t pixel, Cell& cell) {
        const Rgb colour = tvkRgbOf(pixel);
        cell = {cell.red + colour.red, cell.green + colour.green, cell.blue + colour.blue, cell.pixels + 1};
    });
    for (Cell& cell : cells)
        if (cell.pixels)
            cell = {cell.red / cell.pixels, cell.green / cell.pixels, cell.blue / cell.pixels, 1};
    eachPixelIn([](uint32_t& pixel, const Cell& mean) {
        pixel = tvkWithRgb(pixel, {int(mean.red), int(mean.green), int(mean.blue)});
    });
}

}  // namespace

short tvkPixelate(TVK_BITMAP* from, TVK_BITMAP* to, int count)
{
    // Without a seed no pixel could be claimed, so a count below 1 is refused.
    if (from->Type & (tvkTypeBit | tvkTypeCmyk) || count < 1)
        return tvkUnsuitable;
    return tvkChange(from, to, nullptr, Pixels::Colours,
                     [&](TVK_BITMAP& picture, const Area& area) { paintCells(picture, area, count); });
}
