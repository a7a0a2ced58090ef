// Pictures as prints on paper, with a white frame.
#include <algorithm>
#include <vector>

#include "libtvk/api/border.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/effect.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/look.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/tone.h"
#include "libtvk/ops/compose/fill.h"
#include "libtvk/ops/frame/random.h"
#include "libtvk/ops/frame/steps.h"

namespace {

const unsigned char white[4] = {255, 255, 255, 255}, grey[4] = {128, 128, 128, 255},
                    clear[4] = {255, 255, 255, 0};
const int atTop = 1, centred = 4;
// Keeps count * count in spread at 65536 or less.
const int mostPrintsInRow = 256;

// across and down are what the whole picture gains, not each side; when centred, half goes to
// either side.
short enlarge(TVK_BITMAP* from, TVK_BITMAP* to, int across, int down, const unsigned char* colour,
              int position)
{
    return tvkCanvasResize(from, to, from->Width + across, from->Height + down, colour, position);
}

short cropToInstantFilm(TVK_BITMAP* from, TVK_BITMAP* to)
{
    const double ratio = 1.04;
    const bool isTall = from->Height >= int(from->Width * ratio);
    // A picture of 1000 x 1500 is cut to 1000 x 1040, starting at row 230.
    const int width = isTall ? from->Width : int(from->Height * ratio);
    const int height = isTall ? int(from->Width * ratio) : from->Height;
    const int rect[4] = {(from->Width - width) / 2, (from->Height - height) / 2, width, height};
    return tvkCrop(from, to, rect);
}

short addSomeSepia(TVK_BITMAP* picture)
{
    OwnedBitmap toned;
    if (const short stop = tvkSepia(picture, &toned, nullptr, 100))
        return stop;
    // The toned copy is laid over the picture with 120, where layPrint uses 255, so some of the
    // original colour remains.
    return tvkBitblt(&toned, nullptr, picture, 0, 0, 120, false);
}

// Frames a part of the picture, tilts it and pastes it near its original position.
short layPrint(const TVK_BITMAP& picture, const int cell[4], int angle, TVK_BITMAP& table)
{
    // Taken from the whole picture, so that all prints have equal frames: 1000 pixels give 20, or
    // 10 on each side.
    const int frame = std::max(picture.Width / 50, 2);
    Steps print(&picture);
    print.then(tvkCrop, cell);
    if (picture.Type != table.Type)
        print.then(tvkConvert, tvkToRgba, tvkDitherNone);
    // The grey adds a line one pixel wide around the white, which sets the print off from its
    // neighbours.
    print.then(enlarge, frame, frame, white, centred).then(enlarge, 2, 2, grey, centred);
    if (angle)
        print.then(tvkRotate2, clear, angle);
    // A step may have failed, so check before the picture is used.
    if (print.result())
        return print.result();
    TVK_BITMAP* const tilted = print.picture();
    // Frame and tilt make the print larger than its cell. Near the right or bottom edge it is
    // moved back to fit: on a table 800 wide, a print 230 wide from cell position 600 goes to 570.
    return tvkBitblt(tilted, nullptr, &table, std::min(cell[0], table.Width - tilted->Width),
                     std::min(cell[1], table.Height - tilted->Height), 255, true);
}

short spread(TVK_BITMAP* from, TVK_BITMAP* to, int count, int angles)
{
    OwnedBitmap table;
    // The table starts out transparent and so needs a type with alpha.
    const int type = from->Type & tvkAlphaTypes ? from->Type : tvkTypeRgba;
    if (const short stop = tvkStartResult(from, type, from->Width, from->Height, &table))
        return stop;
    fillBitmapWithColor(&table, clear);
    Random random(*from);
    const int cells = count * count;
    std::vector<bool> isLaid(static_cast<size_t>(cells));
    for (int laid = 0; laid < cells; ++laid) {
        // The order is random, but each cell is laid once: if the drawn one is taken, the next
        // free one follows. There is always a free one, as laid is still less than cells.
        int next = random.below(cells);
        while (isLaid[size_t(next)])
            next = (next + 1) % cells;
        isLaid[size_t(next)] = true;
        // Multiplying before dividing spreads the cells evenly, and 64 bits hold the product. 1000
        // pixels in 3 columns start at 0, 333 and 666.
        const int cell[4] = {int(int64_t(from->Width) * (next % count) / count),
                             int(int64_t(from->Height) * (next / count) / count), from->Width / count,
                             from->Height / count};
        // The angles lie around 0: with 45 they run from -22 to 22, and with 1 there is no tilt.
        if (const short stop = layPrint(*from, cell, random.below(angles) - angles / 2, table))
            return stop;
    }
    return table.handOver(from, to);
}

}  // namespace

short tvkPolaroid(TVK_BITMAP* from, TVK_BITMAP* to, int sepia, int shadow, double power)
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    const int greenish[3] = {-20, 0, -20};
    Steps print(from);
    print.in(Pixels::Rgb).then(cropToInstantFilm).then(tvkBalance, nullptr, greenish);
    if (sepia)
        print.change(addSomeSepia);
    else
        print.then(tvkAdjustHLS, nullptr, 0, 0, -20);
    print.then(tvkBlurGaussian, nullptr, 3);
    print.change([&](TVK_BITMAP* aged) { return tvkAddVignette(aged, nullptr, 0, 0, true, 4 * power, 1.4); });
    // Measured after the crop. A print of 1000 x 1040 gains 100 and 104 all round, then 312 more
    // at the bottom, and becomes 1100 x 1456.
    const int across = print.picture()->Width / 10, down = print.picture()->Height / 10;
    print.then(enlarge, across, down, white, centred).then(enlarge, 0, 3 * down, white, atTop);
    if (shadow)
        print.then(tvkDropShadow, nullptr, 4, 2, false);
    return print.handOver(to);
}

short tvkPhotoSpread(TVK_BITMAP* from, TVK_BITMAP* to, int count, int maxAngle)
{
    if (count > mostPrintsInRow)
        return tvkUnsuitable;
    // A count of 0 or less leaves the loop in spread without a turn, so nothing is divided by it
    // and the table stays empty.
    const int fitting = std::clamp(count, 0, std::min(from->Width, from->Height));  // no print is empty
    const auto work = [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        return tvkCatch([&] { return spread(source, target, fitting, std::clamp(maxAngle, 1, 45)); });
    };
    return Steps(from).inTrueColour().then(work).handOver(to);
}
