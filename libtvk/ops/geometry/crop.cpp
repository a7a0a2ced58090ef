/*
 * Cuts a rectangle out of a picture, with its rows given in display order, or copies the whole
 * picture if there is no rectangle.
 */
#include <algorithm>

#include "libtvk/api/geometry.h"
#include "libtvk/ops/frame/frame.h"

short tvkCrop(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    if (!rect)
        return tvkCopy(from, to, nullptr);
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        // Elsewhere a side of 0 stands for the whole picture. Here it would leave nothing.
        Area area;
        if (rect[2] <= 0 || rect[3] <= 0 || tvkClip(source, rect, &area))
            return tvkUnsuitable;
        // In a picture stored from the bottom up, the last displayed row comes first in memory.
        const int top = std::min(tvkSeenRow(*source, area.y), tvkSeenRow(*source, area.y + area.height - 1));
        const int stored[4] = {area.x, top, area.width, area.height};
        OwnedBitmap result;
        if (const short stop = tvkCopy(source, &result, stored))
            return stop;
        return result.handOver(source, target);
    });
}
