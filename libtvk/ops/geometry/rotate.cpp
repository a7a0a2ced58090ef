/*
 * Chooses the method for a rotation by its angle. Full turns are copies, half turns exchange
 * pixels from opposite ends, and quarter turns transpose the picture into a new bitmap; other
 * angles go to rotateByAngle. The two entries that take a double pass on quarter angles to
 * tvkRotate, so that these are exact and need no background.
 */
#include "libtvk/ops/geometry/rotate.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "libtvk/api/compose.h"
#include "libtvk/api/geometry.h"
#include "libtvk/ops/frame/frame.h"
#include "libtvk/ops/geometry/reverse.h"
#include "libtvk/ops/geometry/transpose.h"

namespace {

// Read upwards, the rows start at the last one and have a negative stride. Transposing with either
// the source or the result read upwards makes a quarter turn instead of a mirror image.
Rows rowsOf(const TVK_BITMAP& bitmap, bool downwards)
{
    return downwards ? Rows{tvkRow(&bitmap, 0), bitmap.BytesPerLine}
                     : Rows{tvkRow(&bitmap, bitmap.Height - 1), -bitmap.BytesPerLine};
}

// Writes rows `first` to `end` - 1 of the rotated picture from the source's columns.
void turnColumns(const TVK_BITMAP& from, const TVK_BITMAP& to, bool right, int first, int end)
{
    Rows columns = rowsOf(from, !right), rows = rowsOf(to, right);
    // In a left turn the last column becomes the first row. From a source 1000 wide, rows 0 to 255
    // come from columns 744 to 999, and the result's rows are counted from the bottom to match.
    const int column = right ? first : from.Width - end;
    columns.first += ptrdiff_t(column) * from.BytePerPixel;
    rows.first = rows[column];
    transposePixels(columns, rows, from.BytePerPixel, end - first, from.Height);
}

short quarterTurn(TVK_BITMAP* from, TVK_BITMAP* to, bool right, tvkProgress progress, void* data)
{
    OwnedBitmap result;
    if (!tvkAllockLike(&result, from, from->Height, from->Width))
        return tvkNoMemory;
    // The axes change places, and their resolutions with them.
    std::swap(result.Xdpi, result.Ydpi);
    if (from->Type == tvkTypeBit) {
        transposeBits(rowsOf(*from, !right), rowsOf(result, right), from->Width, from->Height);
        return result.handOver(from, to);
    }
    const int block = 256;
    for (int start = 0; start < result.Height; start += block) {
        const int end = std::min(start + block, result.Height);
        turnColumns(*from, result, right, start, end);
        // Progress is reported once a block is written. A nonzero answer returns before handOver,
        // so the unfinished result is not delivered.
        for (int y = start; y < end && progress; ++y)
            if (progress(y, result.Height, data))
                return tvkStopped;
    }
    return result.handOver(from, to);
}

short halfTurn(TVK_BITMAP* from, TVK_BITMAP* to)
{
    if (from->Type == tvkTypeBit) {
        const short stop = tvkFlipHorizontal(from, to, nullptr);
        // The second flip must work on the picture that holds the first one's result, which is
        // `from` if there is no `to`.
        return stop ? stop : tvkFlipVertical(to ? to : from, nullptr, nullptr);
    }
    return tvkChange(from, to, nullptr, Pixels::AsStored, [](TVK_BITMAP& picture, const Area& area) {
        // With 5 rows, 0 and 4 as well as 1 and 3 are exchanged in full. Row 2 meets itself, so
        // only half its width is swapped.
        for (int y = 0, opposite = area.height - 1; y <= opposite; ++y, --opposite)
            swapReversed(tvkRow(&picture, y), tvkRow(&picture, opposite), picture.BytePerPixel, area.width,
                         y < opposite ? area.width : area.width / 2);
    });
}

}  // namespace

short tvkRotate(TVK_BITMAP* from, TVK_BITMAP* to, int angle, const unsigned char* background,
                tvkProgress progress, void* data)
{
    if (angle % 360 == 0)
        return tvkCopy(from, to, nullptr);
    if (angle == 180 || angle == -180)
        return halfTurn(from, to);
    const bool right = angle == 90 || angle == -270, left = angle == -90 || angle == 270;
    if (!right && !left)
        return rotateByAngle(from, to, background, angle);
    // Rows stored bottom-up mirror the picture, so a right turn as seen is a left turn of the
    // stored rows.
    return quarterTurn(from, to, right != bool(from->Origin & OriginBottom), progress, data);
}

short tvkRotateWithFloat(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle)
{
    for (const int exact : {0, 360, 90, -90, 180, -180, 270})
        if (std::abs(angle - exact) < 0.00001)
            return tvkRotate(from, to, exact, nullptr, nullptr, nullptr);
    return rotateByAngle(from, to, background, angle);
}

short tvkRotateOnColour(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char background[4], double angle)
{
    // Reducing the angle first keeps it within int and leaves a value that tvkRotate handles
    // exactly: 810 becomes 90 and -450 becomes -90.
    if (std::fmod(angle, 90) == 0)
        return tvkRotate(from, to, int(std::fmod(angle, 360)), nullptr, nullptr, nullptr);
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        unsigned char pixel[4];
        tvkColorToPixel(source, background, pixel);
        // The rotation works on stored rows, so bottom-up pictures need the opposite angle.
        return tvkRotateWithFloat(source, target, pixel, source->Origin & OriginBottom ? -angle : angle);
    });
}
