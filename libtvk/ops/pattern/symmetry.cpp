// Pictures made of mirrored parts of themselves.
#include <algorithm>
#include <cmath>

#include "libtvk/api/pattern.h"
#include "libtvk/ops/frame/pixels.h"

namespace {

void mirrorLeftHalf(TVK_BITMAP& picture)
{
    const int middle = picture.Width / 2, size = picture.BytePerPixel;
    // Offsets are in bytes. The middle column stays as it is: a width of 5 copies column 1 to 3
    // and 0 to 4. With a width of 4, column 1 goes to 3 and column 0 has no partner.
    const ptrdiff_t reach = ptrdiff_t(picture.Width - middle) * size;
    for (int y = 0; y < picture.Height; ++y) {
        uint8_t* const axis = tvkRow(&picture, y) + ptrdiff_t(middle) * size;
        for (ptrdiff_t offset = size; offset < reach; offset += size)
            tvkCopyPixel(axis - offset, axis + offset, size);
    }
}

void mirrorTopHalf(TVK_BITMAP& picture)
{
    const int middle = picture.Height / 2;
    // Rows are counted as seen, not as stored, so that the upper half is the source whichever way
    // the bitmap is stored. A height of 5 copies row 1 to 3 and 0 to 4.
    for (int y = middle + 1; y < picture.Height; ++y)
        tvkCopyPixels(&picture, 0, tvkSeenRow(picture, 2 * middle - y), &picture, 0, tvkSeenRow(picture, y),
                      picture.Width);
}

// Every wedge shows the same one-radian sector of the source, together with its mirror image.
void drawWedges(const TVK_BITMAP& source, TVK_BITMAP& result, int sides, double start)
{
    const int centreX = source.Width / 2, centreY = source.Height / 2, size = source.BytePerPixel;
    for (int y = 0; y < source.Height; ++y) {
        uint8_t* pixel = tvkRow(&result, tvkSeenRow(result, y));
        for (int x = 0; x < source.Width; ++x, pixel += size) {
            const float dx = float(x - centreX), dy = float(y - centreY),
                        radius = std::sqrt(dx * dx + dy * dy);
            // Measures the direction in wedges, so a full turn equals the number of sides.
            const double wedges = (std::atan2(dy, dx) - start) * sides * (0.5 / M_PI);
            // The distance to the nearest whole wedge is at most 0.5, hence an angle of 0 to 1
            // radian past the start; its missing sign makes the mirror image. With 6 sides and
            // start 0, both 45 and 75 degrees read from 0.5 radians.
            const float angle = float(2 * std::abs(wedges - std::rint(wedges)) + start);
            // The turned point can fall outside the picture, where the nearest edge pixel is used
            // instead.
            const int fromX = std::clamp(int(float(centreX) + radius * std::cos(angle)), 0, source.Width - 1);
            const int fromY =
                std::clamp(int(float(centreY) + radius * std::sin(angle)), 0, source.Height - 1);
            tvkCopyPixel(tvkRow(&source, tvkSeenRow(source, fromY)) + ptrdiff_t(fromX) * size, pixel, size);
        }
    }
}

}  // namespace

short tvkSymmetry(TVK_BITMAP* from, TVK_BITMAP* to, int mode)
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    return tvkChange(from, to, nullptr, Pixels::Bytes, [&](TVK_BITMAP& picture, const Area&) {
        // A mode that is neither top nor left runs both steps, so the upper left quarter fills the
        // picture.
        if (mode != tvkSymmetryTop)
            mirrorLeftHalf(picture);
        if (mode != tvkSymmetryLeft)
            mirrorTopHalf(picture);
    });
}

short tvkKaleidoscope(TVK_BITMAP* from, TVK_BITMAP* to, int sides, double radians)
{
    if (from->Type == tvkTypeBit || !std::isfinite(radians))
        return tvkUnsuitable;
    // Pixels are read from all over the sector, so the source must stay intact while the result is
    // drawn.
    return tvkRedraw(from, to, nullptr, Pixels::Bytes,
                     [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area&) {
                         // Taking off whole turns leaves the picture the same and keeps the float
                         // angle precise.
                         drawWedges(source, result, sides, std::remainder(radians, 2 * M_PI));
                     });
}
