// Pictures cut into squares: averaged, scattered, or each painted as a disc.
#include <vector>

#include "libtvk/api/distort.h"
#include "libtvk/ops/compose/fill.h"
#include "libtvk/ops/distort/displace.h"
#include "libtvk/ops/frame/random.h"

namespace {

// The mean of a block takes in the first row and column of its neighbours, so a size of 1 blurs.
void averageBlocks(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, int size)
{
    const size_t step = source.BytePerPixel, rowBytes = size_t(area.width) * step;
    // One sum for each byte of a row. At most 2^20 + 1 rows are added, and 255 times that still
    // fits in 32 bits.
    std::vector<uint32_t> columnSums(rowBytes);
    uint32_t* const sums = columnSums.data();
    for (int top = 0; top < area.height; top += size) {
        // At a size of 8 the mean covers 9 by 9 pixels, or fewer at the right and bottom of the
        // area.
        const int rows = std::min(size + 1, area.height - top);
        std::fill_n(sums, rowBytes, 0);
        for (int y = top; y < top + rows; ++y) {
            const unsigned char* const in = tvkPixelAt(source, area, {0, y});
            for (size_t i = 0; i < rowBytes; ++i)
                sums[i] += in[i];
        }
        unsigned char* const out = tvkPixelAt(result, area, {0, top});
        for (int left = 0; left < area.width; left += size) {
            const size_t columns = size_t(std::min(size + 1, area.width - left));
            const size_t start = size_t(left) * step, end = start + columns * step;
            for (size_t channel = start; channel < start + step; ++channel) {
                // Adding up to a million column sums can exceed 32 bits.
                uint64_t sum = 0;
                for (size_t i = channel; i < end; i += step)
                    sum += sums[i];
                const auto mean = (unsigned char)(sum / (columns * size_t(rows)));
                // This also writes the extra column, which the next block to the right overwrites
                // with its own mean.
                for (size_t i = channel; i < end; i += step)
                    out[i] = mean;
            }
        }
        // The extra row is left out here, because it belongs to the next block down.
        for (int y = top + 1; y < top + std::min(size, rows); ++y)
            memcpy(tvkPixelAt(result, area, {0, y}), out, rowBytes);
    }
}

// The last row and column of tiles, whole or partial, are not drawn.
void scatterTiles(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, int size)
{
    const int farthest = 16;
    Random random(source);
    // Tiles that move apart leave gaps, and these show the background.
    tvkFillArea(result, area, tvkGroundPixel(source, 255).data());
    // These limits keep each tile's source inside the area, so only its destination needs
    // clipping.
    for (int top = 0; top < area.height - size; top += size)
        for (int left = 0; left < area.width - size; left += size) {
            const int dx = random.below(2 * farthest) - farthest, dy = random.below(2 * farthest) - farthest;
            // The clipped part is skipped in the source too. A tile of size 20 at left 0 with dx
            // -5 has x 0 and width 15, and is read from column 5. The width can be zero or
            // negative if the tile lands outside, and the loop below must then not run.
            const int x = std::max(left + dx, 0), width = std::min(left + dx + size, area.width) - x;
            const int bottom = std::min(top + dy + size, area.height);
            for (int y = std::max(top + dy, 0); y < bottom && width > 0; ++y)
                memcpy(tvkPixelAt(result, area, {x, y}), tvkPixelAt(source, area, {x - dx, y - dy}),
                       size_t(width) * source.BytePerPixel);
        }
}

// How far a disc reaches sideways, by the distance from its middle row: the midpoint circle algorithm.
std::vector<int> halfWidths(int radius)
{
    // A radius of 3 gives 3, 3, 2, 1. One octant is traced and each step serves two rows, x and y.
    // As y can stay the same for several steps, the widest reach is kept.
    std::vector<int> reach(size_t(radius) + 1, 0);
    for (int x = 0, y = radius, error = 1 - radius; x <= y; ++x) {
        reach[size_t(y)] = std::max(reach[size_t(y)], x);
        reach[size_t(x)] = std::max(reach[size_t(x)], y);
        if (error < 0)
            error += 2 * x + 3;
        else
            error += 2 * (x - y--) + 5;
    }
    return reach;
}

// The radius equals the spacing of the grid, so neighbouring discs overlap and the drawing order
// shows. A disc takes its colour from its grid corner, not from its shifted centre.
void paintDiscs(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, int size)
{
    Random random(source);
    const std::vector<int> reach = halfWidths(size);
    for (int top = 0; top < area.height; top += size)
        for (int left = 0; left < area.width; left += size) {
            const int x = left - size / 2 + random.below(size), y = top - size / 2 + random.below(size);
            const unsigned char* const colour = tvkPixelAt(source, area, {left, tvkSeenRow(source, top)});
            for (int dy = -size; dy <= size; ++dy) {
                const int half = reach[size_t(std::abs(dy))];
                fillRowSpan(&result, x - half, y + dy, x + half, colour);
            }
        }
}

// The three drawing functions must share one signature, as draw is a pointer to any of them.
short redrawBlocks(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels, int size,
                   decltype(averageBlocks) draw)
{
    // The loops advance by the size and would not end with 0.
    if (size < 1)
        return tvkUnsuitable;
    const int largest = 1 << 20;  // keeps sums of positions within an int
    return tvkRedraw(from, to, rect, pixels,
                     [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
                         draw(source, result, area, std::min(size, largest));
                     });
}

}  // namespace

short tvkMosaic(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    // Averaging computes new values and so asks for colours, while the other two only move or
    // repeat whole pixels.
    return redrawBlocks(from, to, rect, Pixels::Colours, size, averageBlocks);
}

short tvkTile(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
{
    return redrawBlocks(from, to, rect, Pixels::Bytes, size, scatterTiles);
}

short tvkPointillize(TVK_BITMAP* from, TVK_BITMAP* to, int size)
{
    const int whole[4] = {0, 0, from->Width, from->Height};  // so that the picture shows between the discs
    return redrawBlocks(from, to, whole, Pixels::Bytes, size, paintDiscs);
}
