/*
 * Fills areas with one colour and finds the pixel that stands for a colour in each picture type.
 * tvkColorToPixel turns the colour into at most four bytes, and tvkFillArea repeats such bytes
 * without knowing what they mean. tvkFillArea works on stored rows and does not clip, so callers
 * must pass an area inside the picture. fillRowSpan does the clipping and the step from display
 * row to stored row before it calls tvkFillArea.
 */
#include "libtvk/ops/compose/fill.h"

#include <algorithm>
#include <climits>
#include <cstring>

#include "libtvk/api/compose.h"
#include "libtvk/core/bitmap/bitruns.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Black ink takes up what the brightest channel lacks, and the other inks are measured against
// that channel. Red 200, green 100 and blue 50 give black 55 and the inks 0, 127 and 191. Pure
// black has no brightest channel to divide by, so its alpha becomes the black ink.
void toInks(const unsigned char colour[4], unsigned char inks[4])
{
    const int brightest = std::max({colour[0], colour[1], colour[2]});
    // Opaque black is full black ink.
    inks[3] = (unsigned char)(brightest ? 255 - brightest : colour[3]);
    for (int i = 0; i < 3; ++i)
        inks[i] = (unsigned char)(brightest ? (brightest - colour[i]) * 255 / brightest : 0);
}

// Scales 0 to 255 to the levels of the picture, and the 127 rounds to the nearest one. With 16
// levels a luminance of 128 gives (1920 + 127) / 255 = 8.
unsigned char nearestLevel(int luminance, int levels)
{
    return (unsigned char)((luminance * (std::clamp(levels, 2, 256) - 1) + 127) / 255);
}

// A palette may have the same colour twice, once opaque and once transparent.
int entryOf(const TVK_BITMAP& picture, const unsigned char colour[4])
{
    // An exact match that includes alpha is tried first, because the search for the nearest entry
    // compares only red, green and blue.
    Colour colours[256];
    tvkGetColours(picture, colours);
    for (int i = 0; i < std::min<int>(picture.ColorUsed, 256); ++i)
        if (!memcmp(&colours[i], colour, sizeof *colours))
            return i;
    return tvkNearestEntry(picture, colour[0], colour[1], colour[2]);
}

}  // namespace

int tvkNearestEntry(const TVK_BITMAP& palettePicture, int red, int green, int blue, int leftOut)
{
    // The distance is the sum of the squared differences of the three channels. If there is no
    // entry to choose from, the result is 0.
    const unsigned char* const map = palettePicture.ColorMap;
    int nearest = 0, smallest = INT_MAX;
    for (int i = 0; i < std::min<int>(palettePicture.ColorUsed, 256); ++i) {
        const int r = map[i] - red, g = map[256 + i] - green, b = map[512 + i] - blue;
        const int distance = r * r + g * g + b * b;
        if (distance < smallest && i != leftOut) {
            smallest = distance;
            nearest = i;
        }
    }
    return nearest;
}

void tvkColorToPixel(const TVK_BITMAP* bitmap, const unsigned char colour[4], unsigned char pixel[4])
{
    // Types with fewer than four bytes leave the rest at zero. For one-bit pictures red alone
    // decides whether the bit is set.
    memset(pixel, 0, 4);
    if (bitmap->Type == tvkTypeBit)
        pixel[0] = colour[0] ? 255 : 0;
    else if (bitmap->Type == tvkTypePalette)
        pixel[0] = (unsigned char)entryOf(*bitmap, colour);
    else if (bitmap->Type == tvkTypeGrey)
        pixel[0] = nearestLevel(tvkLuminance({colour[0], colour[1], colour[2], 0}), bitmap->ColorUsed);
    else if (bitmap->Type == tvkTypeCmyk)
        toInks(colour, pixel);
    else
        PixelMover(tvkTypeRgba, bitmap->Type).move(colour, pixel, 1);
}

void tvkFillArea(TVK_BITMAP& picture, const Area& area, const unsigned char* pixel)
{
    if (area.width <= 0 || area.height <= 0)
        return;
    const int bottom = area.y + area.height;
    // Bits are packed, so area.x counts bits here and whole bytes cannot be copied.
    if (picture.Type == tvkTypeBit) {
        for (int y = area.y; y < bottom; ++y)
            tvkFillBits(tvkRow(&picture, y), area.x, area.width, pixel[0] & 1);
        return;
    }
    const size_t size = picture.BytePerPixel, start = size_t(area.x) * size;
    const size_t length = size_t(area.width) * size;
    unsigned char* const first = tvkRow(&picture, area.y) + start;
    // The first row grows from a single pixel by copying what is already there, doubling each
    // time. For five pixels of 3 bytes the copies are 3, 3, 6 and 3 bytes long. A copy is never
    // longer than the part already filled, so source and target do not overlap, as memcpy demands.
    memcpy(first, pixel, size);
    for (size_t done = size; done < length; done *= 2)
        memcpy(first + done, first, std::min(done, length - done));
    for (int y = area.y + 1; y < bottom; ++y)
        memcpy(tvkRow(&picture, y) + start, first, length);
}

void fillRowSpan(TVK_BITMAP* picture, int from, int row, int to, const unsigned char* pixel)
{
    // Both ends are inclusive, hence the Width - 1 here and the + 1 in the width below. Columns -3
    // to 4 become 0 to 4, which is five pixels.
    from = std::max(from, 0);
    to = std::min(to, picture->Width - 1);
    if (from <= to && row >= 0 && row < picture->Height)
        tvkFillArea(*picture, {from, tvkSeenRow(*picture, row), to - from + 1, 1}, pixel);
}

void fillBitmapWithColor(TVK_BITMAP* picture, const unsigned char colour[4])
{
    unsigned char pixel[4];
    tvkColorToPixel(picture, colour, pixel);
    // The whole picture is covered, so the order of the stored rows does not matter.
    tvkFillArea(*picture, {0, 0, picture->Width, picture->Height}, pixel);
}

short tvkDelete(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char colour[4])
{
    const short result =
        tvkChange(from, to, rect, Pixels::Shallow, [&](TVK_BITMAP& picture, const Area& area) {
            unsigned char pixel[4];
            memcpy(pixel, colour, 4);
            // A palette picture needs an index in place of a colour. For the other types the bytes
            // are used as they come. The lookup sits inside the callback because only there is the
            // picture in the form that gets filled.
            if (picture.Type == tvkTypePalette)
                tvkColorToPixel(&picture, colour, pixel);
            tvkFillArea(picture, area, pixel);
        });
    // A rectangle outside the picture is not an error: there is just nothing to fill.
    return result == tvkUnsuitable ? tvkCopy(from, to, nullptr) : result;
}
