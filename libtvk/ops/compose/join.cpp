/*
 * Joins two pictures into a new one, beside or above each other. The new picture is allocated like
 * the first, filled with an empty background, and then receives both through tvkBitblt. The side
 * tells where the second goes in relation to the first.
 */
#include <algorithm>
#include <climits>
#include <cstring>

#include "libtvk/api/compose.h"
#include "libtvk/ops/frame/frame.h"

short tvkPasteSpecial(TVK_BITMAP* first, TVK_BITMAP* to, TVK_BITMAP* second, unsigned side)
{
    // A side that is neither left, right nor above counts as below. Across the join the size is
    // that of the first picture, so tvkBitblt cuts off a larger second one.
    const bool isBeside = side == tvkPasteLeft || side == tvkPasteRight;
    // Added in 64 bits, so that the check against INT_MAX sees the true sum.
    const int64_t width = int64_t(first->Width) + (isBeside ? second->Width : 0);
    const int64_t height = int64_t(first->Height) + (isBeside ? 0 : second->Height);
    OwnedBitmap joined;
    if (std::max(width, height) > INT_MAX || !tvkAllockLike(&joined, first, int(width), int(height)))
        return tvkNoMemory;
    // A smaller second picture leaves part of the area uncovered. Filling with the transparent
    // index keeps that part see-through, and without such an index (-1) the fill is 0.
    const int empty =
        joined.Type & (tvkTypeGrey | tvkTypePalette) ? std::max<int>(joined.TransparentIndex, 0) : 0;
    memset(joined.Data, empty, size_t(joined.BytesPerLine) * size_t(joined.Height));
    tvkClearPadding(&joined);

    const bool isSecondAhead = side == tvkPasteLeft || side == tvkPasteAbove;
    TVK_BITMAP* const ahead = isSecondAhead ? second : first;
    TVK_BITMAP* const behind = isSecondAhead ? first : second;
    const int opaque = 255;
    if (const short stop = tvkBitblt(ahead, nullptr, &joined, 0, 0, opaque, true))
        return stop;
    if (const short stop = tvkBitblt(behind, nullptr, &joined, isBeside ? ahead->Width : 0,
                                     isBeside ? 0 : ahead->Height, opaque, true))
        return stop;
    return joined.handOver(first, to);
}
