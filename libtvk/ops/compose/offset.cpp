/*
 * Shifts a picture dx pixels to the right and dy down. What leaves it wraps round to the other
 * side, or the gap shows repeated edge pixels or a colour. tvkOffset brings both distances into
 * range and picks a source row for each row of the result, and shiftRow then moves the pixels
 * sideways.
 */
#include <algorithm>
#include <cstdlib>

#include "libtvk/api/compose.h"
#include "libtvk/ops/compose/fill.h"

namespace {

// The shift is at most the width, and not negative when it wraps.
void shiftRow(const TVK_BITMAP& source, int fromY, TVK_BITMAP& result, int toY, int shift, int mode)
{
    const int width = source.Width, gap = std::abs(shift), kept = width - gap;
    if (kept > 0)
        tvkCopyPixels(&source, std::max(-shift, 0), fromY, &result, std::max(shift, 0), toY, kept);
    if (gap == 0)
        return;
    if (mode == tvkOffsetWrap) {
        // At a width of 10 and a shift of 3, pixels 0 to 6 are now at 3 to 9, and 7 to 9 go to 0
        // to 2.
        tvkCopyPixels(&source, kept, fromY, &result, 0, toY, gap);
    } else if (mode == tvkOffsetRepeatEdges) {
        const unsigned char* const row = tvkRow(&source, fromY);
        const int edge = shift > 0 ? 0 : width - 1;
        const bool isBits = source.Type == tvkTypeBit;
        const unsigned char bit = isBits && tvkGetBitAtBuffer(row, edge) ? 255 : 0;
        tvkFillArea(result, {shift > 0 ? 0 : kept, toY, gap, 1},
                    isBits ? &bit : row + ptrdiff_t(edge) * source.BytePerPixel);
    }
}

int wrapped(int position, int size)
{
    position %= size;
    // The remainder keeps the sign of the dividend: -3 % 10 is -3, which becomes 7.
    return position < 0 ? position + size : position;
}

}  // namespace

short tvkOffset(TVK_BITMAP* from, TVK_BITMAP* to, int dx, int dy, const unsigned char colour[4], int mode)
{
    const int width = from->Width, height = from->Height;
    const bool wraps = mode == tvkOffsetWrap, fills = !wraps && mode != tvkOffsetRepeatEdges;
    dx = wraps ? wrapped(dx, width) : std::clamp(dx, -width, width);
    dy = wraps ? wrapped(dy, height) : std::clamp(dy, -height, height);
    return tvkRedraw(
        from, to, nullptr, Pixels::Shallow, [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area&) {
            if (fills)
                fillBitmapWithColor(&result, colour);
            for (int y = 0; y < height; ++y) {
                const int row = wraps ? wrapped(y - dy, height) : std::clamp(y - dy, 0, height - 1);
                // Where clamping changed the row number there is no source row, so the fill colour
                // stays.
                if (!fills || row == y - dy)
                    shiftRow(source, tvkSeenRow(source, row), result, tvkSeenRow(result, y), dx, mode);
            }
        });
}
