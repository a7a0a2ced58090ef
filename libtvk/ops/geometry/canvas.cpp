/*
 * Changes the canvas size without scaling the picture. The overlap of old and new is worked out
 * separately for each axis from one of nine positions. The margins are then filled and the shared
 * rectangle is copied into a new bitmap, which is handed over at the end.
 */
#include <algorithm>

#include "libtvk/api/compose.h"
#include "libtvk/api/geometry.h"
#include "libtvk/core/module.h"
#include "libtvk/ops/compose/fill.h"
#include "libtvk/ops/frame/pixels.h"

namespace {

enum Anchor { Start, Middle, End };

// The overlap of the old and the new picture along one axis.
struct Overlap {
    int from, to, count;
};

// Growing from 10 to 13 around the middle gives {0, 1, 10}. Shrinking from 10 to 7 gives {1, 0,
// 7}, as the division rounds towards zero.
Overlap overlap(int oldSize, int newSize, Anchor anchor)
{
    const int added = newSize - oldSize;
    const int before = anchor == Start ? 0 : anchor == Middle ? added / 2 : added;
    return {std::max(-before, 0), std::max(before, 0), std::min(oldSize, newSize)};
}

}  // namespace

short tvkCanvasResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, const unsigned char* colour,
                      int position)
{
    if (width <= 0 || height <= 0)
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        if (position < 0 || position > 8)
            position = 4;
        // Positions count row by row from the upper left: 5 is column End, row Middle.
        const Anchor column = Anchor(position % 3), row = Anchor(position / 3);
        const bool bottomUp = source->Origin & OriginBottom;

        OwnedBitmap result;
        if (!tvkAllockLike(&result, source, width, height))
            return tvkNoMemory;
        const Overlap across = overlap(source->Width, width, column);
        // Stored rows begin at the bottom here, so Start and End change places.
        const Overlap down = overlap(source->Height, height, bottomUp ? Anchor(End - row) : row);

        const unsigned char black[4] = {0, 0, 0, 255};
        unsigned char pixel[4];
        tvkColorToPixel(&result, colour ? colour : black, pixel);
        const int right = across.to + across.count, bottom = down.to + down.count;
        // The upper and lower margins span the full width and the side margins just the rows
        // between, so no pixel is filled twice.
        tvkFillArea(result, {0, 0, width, down.to}, pixel);
        tvkFillArea(result, {0, down.to, across.to, down.count}, pixel);
        tvkFillArea(result, {right, down.to, width - right, down.count}, pixel);
        tvkFillArea(result, {0, bottom, width, height - bottom}, pixel);
        for (int y = 0; y < down.count; ++y)
            tvkCopyPixels(source, across.from, down.from + y, &result, across.to, down.to + y, across.count);
        return result.handOver(source, target);
    });
}
