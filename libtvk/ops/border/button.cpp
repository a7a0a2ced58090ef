// Plain and bevelled frames.
#include <climits>

#include "libtvk/api/border.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/effect.h"
#include "libtvk/api/geometry.h"
#include "libtvk/ops/compose/fill.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/steps.h"

namespace {

const int centred = 4;

struct Bevel {
    int light;    // added to each channel
    int percent;  // strength of the bevel colour
};

// The four bevels meet along the corner diagonals. Returns null for the interior.
const Bevel* bevelAt(int x, int y, int width, int height, int size)
{
    // A depth is the distance from the left or right edge. A side takes a pixel if the top and
    // bottom edges are at least that far away, and the rest of the border falls to the top and
    // bottom. With a size of 10, the pixel at x 3, y 5 is on the left bevel, but x 5, y 3 is on
    // the top one.
    static const Bevel left = {80, 50}, right = {-40, 20}, top = {40, 40}, bottom = {-80, 10};
    const auto isInSide = [&](int depth) { return depth <= y && depth <= height - y; };
    if (x < size && isInSide(x))
        return &left;
    if (width - x <= size && isInSide(width - x))
        return &right;
    return y < size ? &top : height - y <= size ? &bottom : nullptr;
}

void shadeEdges(TVK_BITMAP& picture, const Area& area, const Rgb& colour, int size)
{
    // Which end of the area is seen first depends on how the rows are stored, so take the smaller
    // of the two. bevelAt needs y counted from the visible top, or light and dark edges would
    // change places.
    const int top = std::min(tvkSeenRow(picture, area.y), tvkSeenRow(picture, area.y + area.height - 1));
    tvkEachRow(picture, area, [&](uint32_t* row, int y) {
        for (int x = 0; x < area.width; ++x) {
            const Bevel* const bevel = bevelAt(x, y - top, area.width, area.height, size);
            if (!bevel) {
                // Jumps over the interior. With a width of 100 and a size of 10, x becomes 89, and
                // the loop's increment brings it to 90, the first column of the right bevel.
                x = std::max(x, area.width - size - 1);
                continue;
            }
            const Rgb old = tvkRgbOf(row[x]);
            // The light is added and limited first, and the result then moves towards the bevel
            // colour. On the left, a level of 100 becomes 180 and then goes half the way.
            const auto lit = [&](int level) { return tvkLimitToByte(level + bevel->light); };
            row[x] = tvkWithRgb(
                row[x], Rgb{lit(old.red), lit(old.green), lit(old.blue)}.towards(colour, bevel->percent));
        }
    });
}

// Returns false if the colour is missing and the palette is full.
bool addToPalette(TVK_BITMAP& picture, const unsigned char colour[4])
{
    unsigned char* const map = picture.ColorMap;
    // The nearest entry counts only if it matches exactly. The map is stored by planes: 256 reds,
    // then the greens, then the blues.
    const int nearest = tvkNearestEntry(picture, colour[0], colour[1], colour[2]);
    if (picture.ColorUsed > 0 && map[nearest] == colour[0] && map[256 + nearest] == colour[1] &&
        map[512 + nearest] == colour[2])
        return true;
    if (picture.ColorUsed >= 256)
        return false;
    // The alpha plane is written only if the map is marked as having one.
    for (int plane = 0; plane < (map[tvkColorMapHasAlpha] ? 4 : 3); ++plane)
        map[256 * plane + picture.ColorUsed] = colour[plane];
    ++picture.ColorUsed;
    return true;
}

}  // namespace

short tvk3DButton(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char colour[4],
                  int size)
{
    return tvkChange(from, to, rect, Pixels::Rgb, [&](TVK_BITMAP& picture, const Area& area) {
        shadeEdges(picture, area, {colour[0], colour[1], colour[2]}, std::max(size, 0));
    });
}

void DrawFrame(TVK_BITMAP* bitmap, int x, int y, int width, int height, int thickness,
               const unsigned char colour[4])
{
    // With a full palette that lacks the colour, no frame is drawn. The colour must be in the
    // palette before tvkColorToPixel looks for it.
    if (thickness <= 0 || (bitmap->Type == tvkTypePalette && !addToPalette(*bitmap, colour)))
        return;
    unsigned char pixel[4];
    tvkColorToPixel(bitmap, colour, pixel);
    const int right = x + width - 1, bottom = y + height - 1;
    for (int row = std::max(y, 0); row <= std::min(bottom, bitmap->Height - 1); ++row) {
        // The first and last rows of the frame are filled across; the others get a piece at either
        // end. With x 0, a width of 100 and a thickness of 10, these are columns 0 to 9 and 90 to
        // 99.
        const bool isAcross = row - y < thickness || bottom - row < thickness;
        const int reach = isAcross ? width : std::min(thickness, width);
        fillRowSpan(bitmap, x, row, x + reach - 1, pixel);
        fillRowSpan(bitmap, right - reach + 1, row, right, pixel);
    }
}

short tvkButton(TVK_BITMAP* from, TVK_BITMAP* to, int width1, const unsigned char colour1[4], int width2,
                const unsigned char colour2[4], int width3, const unsigned char colour3[4], int shadowRadius,
                int shadowDepth)
{
    const std::pair<int, const unsigned char*> frames[] = {
        {std::max(width1, 0), colour1}, {std::max(width2, 0), colour2}, {std::max(width3, 0), colour3}};
    // Summed in 64 bits, and compared with the room left in an int before the new size is
    // computed.
    const int64_t growth = 2 * (int64_t(frames[0].first) + frames[1].first + frames[2].first);
    if (growth > INT_MAX - std::max(from->Width, from->Height))
        return tvkUnsuitable;
    const auto drawFrames = [&](TVK_BITMAP* canvas) {
        int inset = 0;
        // From the outside inwards. Widths of 10, 5 and 3 start at 0, 10 and 15; the canvas has
        // grown by 36, which leaves the picture 18 from each edge.
        for (const auto& [width, colour] : frames) {
            DrawFrame(canvas, inset, inset, canvas->Width - 2 * inset, canvas->Height - 2 * inset, width,
                      colour);
            inset += width;
        }
        return tvkOk;
    };
    // Without any frame, the picture keeps its type up to the shadow step.
    Steps picture(from);
    if (growth > 0)
        picture.inTrueColour()
            .then(tvkCanvasResize, from->Width + int(growth), from->Height + int(growth), nullptr, centred)
            .change(drawFrames);
    if (shadowRadius > 0)
        picture.then(tvkDropShadow, nullptr, shadowRadius, shadowDepth, false);
    return picture.handOver(to);
}
