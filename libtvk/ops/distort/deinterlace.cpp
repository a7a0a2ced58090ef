/*
 * Replaces every other row of an area, the odd or the even ones, by the mean of the rows above and
 * below or by a copy of a neighbour.
 */
#include "libtvk/api/distort.h"
#include "libtvk/ops/distort/displace.h"

// The rows that are read are never among those that are replaced, so it works in place.
short tvkDeinterlace(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], unsigned flags)
{
    const bool duplicates = flags & tvkDeinterlaceDuplicate;
    const Pixels pixels = duplicates ? Pixels::Bytes : Pixels::Colours;
    return tvkChange(from, to, rect, pixels, [&](TVK_BITMAP& picture, const Area& area) {
        const size_t bytes = size_t(area.width) * picture.BytePerPixel;
        const auto row = [&](int y) { return tvkPixelAt(picture, area, {0, y}); };
        for (int y = flags & tvkDeinterlaceOddRows ? 1 : 0; y < area.height; y += 2) {
            const int partner = y ^ 1;
            // To duplicate, both rows are the partner, whose mean with itself is a plain copy.
            // Partners are rows 0 and 1, 2 and 3, and so on.
            const int above = duplicates ? partner : y - 1, below = duplicates ? partner : y + 1;
            // A row that lacks a neighbour inside the area stays as it is.
            if (above >= 0 && below < area.height)
                std::transform(row(above), row(above) + bytes, row(below), row(y),
                               [](int first, int second) { return (unsigned char)((first + second) >> 1); });
        }
    });
}
