/*
 * Turns a picture by an angle in degrees, taking the nearest old pixel for each new one. Turn
 * rotates the corners about the centre, and rotateByAngle sizes the result to their bounding box
 * and fills it with the background. For each new row, computeRotatedSpan finds where the turned
 * outline crosses it; eachCovered walks that span, maps each position back through sourceOf and
 * has a callback copy one bit or one pixel.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "../core/memory.h"
#include "../core/pixelsize.h"
#include "rotate.h"

namespace {

// The turn about the centre of a picture.
class Turn {
public:
    Turn(const TVK_BITMAP& bitmap, double angle)
        : cosine(std::cos(angle * pi / 180)),
          sine(std::sin(angle * pi / 180)),
          centreX(bitmap.Width / 2.),
          centreY(bitmap.Height / 2.)
    {
        const double right = bitmap.Width - 1, bottom = bitmap.Height - 1;
        const Point old[4] = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
        for (int i = 0; i < 4; ++i) {
            const double x = old[i].x - centreX, y = old[i].y - centreY;
            corners[i] = {x * cosine - y * sine + centreX, x * sine + y * cosine + centreY};
        }
    }

    Point corners[4];

    // The rotation with the sign of the sine reversed, which undoes the one applied to the
    // corners.
    Point sourceOf(double x, double y) const
    {
        x -= centreX;
        y -= centreY;
        return {x * cosine + y * sine + centreX, y * cosine - x * sine + centreY};
    }

private:
    static constexpr double pi = 3.14159265358979323846;
    const double cosine, sine, centreX, centreY;
};

void fill(const TVK_BITMAP& bitmap, const unsigned char* background)
{
    unsigned char* const first = tvkRow(&bitmap, 0);
    // Without a background everything becomes 0. One memset covers all rows, which requires them
    // to lie one after another from row 0.
    if (!background || bitmap.BytePerPixel == 1) {
        memset(first, background ? *background : 0, size_t(bitmap.BytesPerLine) * bitmap.Height);
        return;
    }
    for (int x = 0; x < bitmap.Width; ++x)
        memcpy(first + ptrdiff_t(x) * bitmap.BytePerPixel, background, bitmap.BytePerPixel);
    for (int y = 1; y < bitmap.Height; ++y)
        memcpy(tvkRow(&bitmap, y), first, bitmap.BytesPerLine);
}

// Calls copy(column, old column, old row) for every pixel of a new row that the old picture covers.
template <class Copy>
void eachCovered(const TVK_BITMAP& from, const TVK_BITMAP& to, const Turn& turn, double y, double left,
                 const Copy& copy)
{
    double low, high;
    computeRotatedSpan(turn.corners, y, &low, &high);
    for (double x = low; x <= high; ++x) {
        const int column = int(x - left);
        // Rounding can put the ends of the span just outside the new row.
        if (column < 0 || column >= to.Width)
            continue;
        // Adding 0.5 below rounds to the nearest old pixel, and clamping keeps positions on the
        // outline inside the picture.
        const Point old = turn.sourceOf(x, y);
        copy(column, std::clamp(int(old.x + 0.5), 0, from.Width - 1),
             std::clamp(int(old.y + 0.5), 0, from.Height - 1));
    }
}

}  // namespace

void computeRotatedSpan(const Point corners[4], double y, double* low, double* high)
{
    const double line = y + 0.5;
    double crossings[2] = {};
    int count = 0;
    for (int i = 0; i < 4 && count < 2; ++i) {
        const Point &start = corners[i], &end = corners[(i + 1) % 4];
        // An edge includes its end with the larger y but not the other, so a corner where the
        // outline runs on downwards counts once. A level edge never passes the test, which rules
        // out a division by zero.
        if (std::min(start.y, end.y) < line && line <= std::max(start.y, end.y))
            crossings[count++] = start.x + (end.x - start.x) * (line - start.y) / (end.y - start.y);
    }
    *low = std::min(crossings[0], crossings[1]);
    *high = std::max(crossings[0], crossings[1]);
}

short rotateByAngle(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle)
{
    const Turn turn(*from, angle);
    Point least = turn.corners[0], most = least;
    for (const Point& corner : turn.corners) {
        least = {std::min(least.x, corner.x), std::min(least.y, corner.y)};
        most = {std::max(most.x, corner.x), std::max(most.y, corner.y)};
    }
    TVK_BITMAP result;
    // Corners are pixel positions, so a row of 100 pixels spans 99 and needs the 1 added.
    if (!tvkAllockLike(&result, from, int(most.x - least.x + 0.5) + 1, int(most.y - least.y + 0.5) + 1))
        return tvkNoMemory;
    // Pixels that the turned picture does not cover keep this.
    fill(result, background);

    for (int row = 0; row < result.Height && least.y + row + 1 <= most.y; ++row) {
        unsigned char* const target = tvkRow(&result, row);
        const double y = least.y + 0.5 + row;
        if (from->Type == tvkTypeBit)
            eachCovered(*from, result, turn, y, least.x, [&](int column, int oldColumn, int oldRow) {
                tvkCleanAndSetBitAtBuffer(target, column, tvkGetBitAtBuffer(tvkRow(from, oldRow), oldColumn));
            });
        else
            tvkWithPixelSize(from->BytePerPixel, [&](auto size) {
                eachCovered(*from, result, turn, y, least.x, [&](int column, int oldColumn, int oldRow) {
                    memcpy(target + ptrdiff_t(column) * size,
                           tvkRow(from, oldRow) + ptrdiff_t(oldColumn) * size, size);
                });
            });
    }
    // Every row reads from, so the result is handed over only after the last one.
    tvkHandOver(from, to, result);
    return tvkOk;
}
