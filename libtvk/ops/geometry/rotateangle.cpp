/*
 * Rotates by sampling backwards: for each pixel of the new picture, it looks up the old pixel
 * under its middle. Turn holds the geometry, rotatedRowSpan limits each row to the part that the
 * old picture covers, and eachCovered visits that part. The background has to be filled in first,
 * since pixels outside the span are not written again. The source is read until the last row is
 * done, and only then is the result handed over.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/bitmap/pixelsize.h"
#include "libtvk/ops/geometry/rotate.h"

namespace {

const double pi = 3.14159265358979323846;

// A rotation about the picture's centre. Coordinates start at the outer corner of the first pixel, whose
// centre is (0.5, 0.5).
struct Turn {
    // The order of these members matters, as they are initialised in it: the new size needs the
    // cosine and sine, and the corners need both sizes.
    const double cosine, sine;
    const int oldWidth, oldHeight, width, height;
    const Point corners[4];  // of the old picture in the new one

    Turn(const TVK_BITMAP& old, double angle)
        : cosine(std::cos(angle * pi / 180)),
          sine(std::sin(angle * pi / 180)),
          oldWidth(old.Width),
          oldHeight(old.Height),
          width(turnedLength(oldWidth, oldHeight)),
          height(turnedLength(oldHeight, oldWidth)),
          corners{turned(0, 0), turned(oldWidth, 0), turned(oldWidth, oldHeight), turned(0, oldHeight)}
    {
    }

    // The inverse of turned(). For a 100 x 50 picture turned by 90 degrees into 50 x 100, the
    // middle of the first pixel, (0.5, 0.5), leads to (0.5, 49.5), the first pixel of the last old
    // row.
    Point sourceOf(double x, double y) const
    {
        x -= width / 2.;
        y -= height / 2.;
        return {x * cosine + y * sine + oldWidth / 2., y * cosine - x * sine + oldHeight / 2.};
    }

private:
    // The rotated extent, measured between the centres of the outermost pixels, plus one.
    int turnedLength(int along, int across) const
    {
        // A picture of 100 x 50 at 45 degrees gives 99 * 0.707 + 49 * 0.707 = 104.65, rounded to
        // 105, plus one: 106.
        return int((along - 1) * std::abs(cosine) + (across - 1) * std::abs(sine) + 0.5) + 1;
    }

    Point turned(double x, double y) const
    {
        x -= oldWidth / 2.;
        y -= oldHeight / 2.;
        return {x * cosine - y * sine + width / 2., x * sine + y * cosine + height / 2.};
    }
};

void fill(const TVK_BITMAP& bitmap, const unsigned char* background)
{
    unsigned char* const first = tvkRow(&bitmap, 0);
    // No background means zero bytes. The single memset relies on the rows following row 0
    // directly, BytesPerLine apart.
    if (!background || bitmap.BytePerPixel == 1) {
        memset(first, background ? *background : 0, size_t(bitmap.BytesPerLine) * bitmap.Height);
        return;
    }
    for (int x = 0; x < bitmap.Width; ++x)
        memcpy(first + ptrdiff_t(x) * bitmap.BytePerPixel, background, bitmap.BytePerPixel);
    for (int y = 1; y < bitmap.Height; ++y)
        memcpy(tvkRow(&bitmap, y), first, bitmap.BytesPerLine);
}

// Calls copy(x, old x, old y) for every pixel of a new row whose middle lies in the old picture.
template <class Copy>
void eachCovered(const TVK_BITMAP& from, const Turn& turn, int y, const Copy& copy)
{
    double low, high;
    rotatedRowSpan(turn.corners, y, &low, &high);
    // A pixel counts if its middle is at least low and below high: 2.3 to 5.5 covers pixels 2, 3
    // and 4.
    const int end = std::min(int(std::ceil(high - 0.5)), turn.width);
    for (int x = std::max(int(std::ceil(low - 0.5)), 0); x < end; ++x) {
        const Point old = turn.sourceOf(x + 0.5, y + 0.5);
        // Rounding can put an edge pixel at or beyond the border, for example at exactly
        // from.Width, which would read outside the row.
        copy(x, std::clamp(int(old.x), 0, from.Width - 1), std::clamp(int(old.y), 0, from.Height - 1));
    }
}

}  // namespace

void rotatedRowSpan(const Point corners[4], double y, double* low, double* high)
{
    const double line = y + 0.5;
    double crossings[2] = {};
    int count = 0;
    for (int i = 0; i < 4 && count < 2; ++i) {
        const Point &start = corners[i], &end = corners[(i + 1) % 4];
        // One end is excluded so that a corner lying on the line, between an edge above and one
        // below, counts once. Level edges never pass the test, which also avoids a division by
        // zero.
        if (std::min(start.y, end.y) < line && line <= std::max(start.y, end.y))
            crossings[count++] = start.x + (end.x - start.x) * (line - start.y) / (end.y - start.y);
    }
    *low = std::min(crossings[0], crossings[1]);
    *high = std::max(crossings[0], crossings[1]);
}

short rotateByAngle(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle)
{
    const Turn turn(*from, angle);
    TVK_BITMAP result;
    if (!tvkAllockLike(&result, from, turn.width, turn.height))
        return tvkNoMemory;
    fill(result, background);

    for (int y = 0; y < turn.height; ++y) {
        unsigned char* const row = tvkRow(&result, y);
        if (from->Type == tvkTypeBit)
            eachCovered(*from, turn, y, [&](int x, int oldX, int oldY) {
                tvkCleanAndSetBitAtBuffer(row, x, tvkGetBitAtBuffer(tvkRow(from, oldY), oldX));
            });
        else
            tvkWithPixelSize(from->BytePerPixel, [&](auto size) {
                eachCovered(*from, turn, y, [&](int x, int oldX, int oldY) {
                    memcpy(row + ptrdiff_t(x) * size, tvkRow(from, oldY) + ptrdiff_t(oldX) * size, size);
                });
            });
    }
    tvkHandOver(from, to, result);
    return tvkOk;
}
