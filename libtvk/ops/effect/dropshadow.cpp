// A soft shadow on white. Only a small square is blurred; its corner and edges are stretched to any size.
#include <algorithm>
#include <cstring>

#include "libtvk/api/effect.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"
#include "libtvk/ops/frame/frame.h"

namespace {

const int maskSize = 64, maskMiddle = maskSize / 2;
const int largestRadius = 1000, largestDepth = 100000;  // keep the sizes within an int

// Makes a white square with a black middle and softens the border between them. With radius 3,
// places 0 to 5 and 58 to 63 are white on both axes before the blur.
short makeMask(int radius, TVK_BITMAP* mask)
{
    if (!tvkAllock(mask, tvkTypeGrey, 4, maskSize, maskSize))
        return tvkNoMemory;
    const auto isRim = [&](int place) { return place < 2 * radius || place >= maskSize - 2 * radius; };
    for (int y = 0; y < maskSize; ++y)
        for (int x = 0; x < maskSize; ++x)
            tvkRow(mask, y)[x] = isRim(x) || isRim(y) ? 255 : 0;
    // The mask is blurred in place, so each pass widens the soft edge left by the one before.
    for (int pass = 0; pass < radius; ++pass)
        if (const short stop = tvkBlurGaussian(mask, nullptr, nullptr, 7))
            return stop;
    return tvkOk;
}

// Maps a place along a side of the shadow to the mask, mirroring the far end. With length 200, 10
// and 190 both give 10, and everything from 32 to 168 gives 32, so only entries 0 to 32 are read.
int placeInMask(int place, int length)
{
    return place <= maskMiddle ? place : std::min(length - place, maskMiddle);
}

// Draws only the shadow's rim: the middle is hidden by the picture.
void drawShadow(const TVK_BITMAP& mask, const Area& shadow, TVK_BITMAP& canvas)
{
    int red, green, blue, alpha;
    GetComponentIndex(&canvas, &red, &green, &blue, &alpha);
    for (int y = 0; y < shadow.height; ++y) {
        const uint8_t* const levels = tvkRow(&mask, placeInMask(y, shadow.height));
        uint8_t* const row = tvkRow(&canvas, tvkSeenRow(canvas, shadow.y + y));
        const bool isInner = y > maskMiddle && y < shadow.height - maskMiddle;
        for (int x = 0; x < shadow.width; ++x) {
            // Jumps over the hidden middle: with width 200, x goes from 32 to 168. In a shadow
            // narrower than 65 the target would lie behind x, and without the maximum the loop
            // would never end.
            if (isInner && x == maskMiddle + 1)
                x = std::max(x, shadow.width - maskMiddle);
            uint8_t* const pixel = row + ptrdiff_t(shadow.x + x) * canvas.BytePerPixel;
            // Alpha is not written, so it keeps the 255 from the white fill.
            pixel[red] = pixel[green] = pixel[blue] = levels[placeInMask(x, shadow.width)];
        }
    }
}

}  // namespace

short tvkDropShadow(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius, int depth, int keepSize)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    // Comes before the checks of radius and depth, so a small picture is copied whatever they are.
    if (from->Width < maskSize || from->Height < maskSize)
        return tvkCopy(from, to, rect);
    if (from->Type == tvkTypeCmyk || radius < 0 || radius > largestRadius || depth < 0 ||
        depth > largestDepth)
        return tvkUnsuitable;
    // Radius 4 and depth 10 give growth 40 and margin 20. The largest values allowed give 205000.
    const int growth = 5 * radius + 2 * depth, margin = growth / 2;
    return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        OwnedBitmap mask, reduced;
        if (const short stop = makeMask(radius, &mask))
            return stop;
        // Shrinking by the growth first makes the canvas come out at the source's size.
        if (keepSize)
            if (const short stop = tvkResize(source, &reduced, source->Width - growth,
                                             source->Height - growth, tvkFilterAverage))
                return stop;
        const TVK_BITMAP* const picture = keepSize ? &reduced : source;
        // With the values above, corner is 22 and the shadow ends 38 pixels beyond the picture's
        // width, inside the canvas. The offset of 2 * radius makes room for the mask's white rim.
        const int width = picture->Width, height = picture->Height, corner = margin + depth - 2 * radius;
        return tvkBuild(
            source, target, source->Type, width + growth, height + growth, [&](TVK_BITMAP& canvas) {
                for (int y = 0; y < canvas.Height; ++y)
                    memset(tvkRow(&canvas, y), 255, size_t(canvas.Width) * canvas.BytePerPixel);
                // The shadow goes first, because the picture must cover the part of it that was
                // not drawn.
                drawShadow(mask, {corner, corner, width + 4 * radius, height + 4 * radius}, canvas);
                for (int y = 0; y < height; ++y)
                    tvkCopyPixels(picture, 0, tvkSeenRow(*picture, y), &canvas, margin,
                                  tvkSeenRow(canvas, margin + y), width);
            });
    });
}
