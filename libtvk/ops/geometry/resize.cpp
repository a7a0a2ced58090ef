/*
 * Fits the requested size to the picture's orientation and proportions, as the flags ask, before
 * tvkResize does the scaling.
 */
#include <algorithm>
#include <utility>

#include "libtvk/api/geometry.h"

short tvkResizeEx(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int flags, short filter)
{
    const int oldWidth = from->Width, oldHeight = from->Height;
    if (flags & tvkResizeOrientBox)
        if ((width < height && oldWidth > oldHeight) || (width > height && oldWidth < oldHeight))
            std::swap(width, height);
    if (!(flags & tvkResizeKeepAspect))
        return tvkResize(from, to, width, height, filter);

    // Fits the height first, then the width if that is too wide: 400 x 300 in a 200 x 200 box
    // gives 266 x 200, then 200 x 150.
    int64_t newWidth = int64_t(oldWidth) * height / oldHeight, newHeight = height;
    if (newWidth > width) {
        newHeight = int64_t(oldHeight) * width / oldWidth;
        newWidth = width;
    }
    if (!(flags & tvkResizeEnlarge) && (newWidth > oldWidth || newHeight > oldHeight))
        return tvkCopy(from, to, nullptr);
    // Very long pictures can round down to 0: 1000 x 1 in 100 x 100 gives a height of 0, raised to
    // 1.
    const auto side = [](int64_t length) { return length == 0 ? 1 : int(length); };
    return tvkResize(from, to, side(newWidth), side(newHeight), filter);
}
