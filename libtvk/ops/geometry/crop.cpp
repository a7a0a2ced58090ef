#include <algorithm>

#include "libtvk/api/geometry.h"
#include "libtvk/ops/frame/frame.h"

short tvkCrop(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    if (!rect)
        return tvkCopy(from, to, nullptr);
    if (from->BitsPerComponent > 8)
        return tvkInBytes(from, to, [&](TVK_BITMAP* bytes) { return tvkCrop(bytes, nullptr, rect); });
    // Elsewhere a side of 0 stands for the whole picture. Here it would leave nothing.
    Area area;
    if (rect[2] <= 0 || rect[3] <= 0 || tvkClip(from, rect, &area))
        return tvkUnsuitable;
    const int top = std::min(tvkSeenRow(*from, area.y), tvkSeenRow(*from, area.y + area.height - 1));
    const int stored[4] = {area.x, top, area.width, area.height};
    TVK_BITMAP result;
    if (const short stop = tvkCopy(from, &result, stored))
        return stop;
    tvkHandOver(from, to, result);
    return tvkOk;
}
