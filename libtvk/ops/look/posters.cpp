// Looks of pop art and posters.
#include <array>

#include "libtvk/api/compose.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/look.h"
#include "libtvk/api/tone.h"
#include "libtvk/ops/compose/fill.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/steps.h"

namespace {

// Covers the picture with tinted copies of the tile, row by row. Any uncovered area is black.
short layOut(TVK_BITMAP* from, TVK_BITMAP* to, Steps& tile, const std::array<int, 4>& hues, int columns)
{
    // The tile arrives with its steps already applied, so a failure among them must end the work
    // before the picture is used.
    if (tile.result())
        return tile.result();
    const TVK_BITMAP& plain = *tile.picture();
    OwnedBitmap result;
    if (const short stop = tvkStartResult(&plain, plain.Type, from->Width, from->Height, &result))
        return stop;
    // Division may leave a margin: a picture 103 wide gives four strips of 25, and the last 3
    // columns stay black.
    const unsigned char black[4] = {0, 0, 0, 255};
    fillBitmapWithColor(&result, black);
    for (int i = 0; i < int(hues.size()); ++i) {
        // Each copy starts from the plain tile, so the tints do not build up.
        Steps tinted(&plain);
        if (const short stop = tinted.then(tvkColorize, nullptr, hues[size_t(i)], 0, 40).result())
            return stop;
        // In two columns, tile 3 goes to the right of the second row; in four columns, it ends the
        // first row.
        const int x = i % columns * plain.Width, y = i / columns * plain.Height;
        if (const short stop = tvkBitblt(tinted.picture(), nullptr, &result, x, y, 255, false))
            return stop;
    }
    return result.handOver(from, to);
}

Rgb hopeInk(const Rgb& colour, int y)
{
    const Rgb navy = {0, 51, 76}, red = {217, 26, 33}, blue = {112, 150, 158}, cream = {252, 227, 166};
    const int sum = colour.red + colour.green + colour.blue;
    // Sums up to 153 are navy, and up to 459 red. From 460 to 612, blue and cream rows alternate
    // as a halftone; above that all is cream.
    return sum < 154 ? navy : sum < 460 ? red : sum <= 612 && y % 2 == 0 ? blue : cream;
}

void printInHopeInks(TVK_BITMAP& picture, const Area& area)
{
    tvkEachRow(picture, area, [&](uint32_t* row, int y) {
        tvkRecolourRow(row, area.width, [y](Rgb old) { return hopeInk(old, y); });
    });
}

}  // namespace

short tvkPhotoBar(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // The middle quarter of the picture, at least one pixel wide. A width of 400 gives a strip of
    // 100 that starts at 150.
    const int width = std::max(from->Width / 4, 1);
    const int strip[4] = {(from->Width - width) / 2, 0, width, from->Height};
    return layOut(from, to, Steps(from).in(Pixels::Rgb).then(tvkCrop, strip), {130, 275, 0, 50}, 4);
}

short tvkPop(TVK_BITMAP* from, TVK_BITMAP* to, int levels)
{
    Steps half(from);
    half.in(Pixels::Rgb)
        .then(tvkResize, std::max(from->Width / 2, 1), std::max(from->Height / 2, 1), tvkFilterAverage);
    // Fewer than three levels leave the tile as it is.
    if (levels >= 3)
        half.then(tvkPosterize, nullptr, levels);
    return layOut(from, to, half, {130, 275, 26, 50}, 2);
}

short tvkHope(TVK_BITMAP* from, TVK_BITMAP* to)
{
    Steps picture(from);
    // The blur evens out small details before the inks are chosen, which gives larger patches.
    // After the inks it would mix their colours.
    picture.in(Pixels::Rgb).then(tvkDesaturate, nullptr).then(tvkStackBlur, 2);
    return picture.then(tvkChange, nullptr, Pixels::Rgb, printInHopeInks).handOver(to);
}
