/*
 * Runs an operation on a picture of a format it accepts and hands over the result once it is
 * complete. tvkRedraw and tvkChange pass through tvkWith, which converts if needed and calls
 * itself with the converted picture; tvkBuild skips that step. New pixels go to an OwnedBitmap, so
 * an early return leaves `from` and `to` as they were. tvkChange without a target is different: it
 * edits its source directly.
 */
#include "libtvk/ops/frame/frame.h"

#include <cstring>

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/module.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// The code for tvkConvert, or 0 when the picture's type is already suitable.
short neededConversion(const TVK_BITMAP& picture, Pixels pixels)
{
    // Relies on the order of the enumerators in Pixels: those before Colours take palettes and
    // greys as they are.
    if (pixels < Pixels::Colours || picture.Type & tvkTrueColourTypes)
        return 0;
    // Must come before the palette and grey cases, which would lose the transparency.
    if (tvkIsTransparent(picture))
        return tvkToRgba;
    if (pixels == Pixels::Rgb || picture.Type == tvkTypePalette)
        return tvkToRgb;
    return tvkIsPlainGrey(picture) ? 0 : tvkToGrey;
}

short startRedraw(const TVK_BITMAP* from, const int rect[4], TVK_BITMAP* result)
{
    if (rect)
        return tvkCopy(from, result, nullptr);
    if (!tvkAllockLike(result, from, from->Width, from->Height))
        return tvkNoMemory;
    memset(result->Data, 0, size_t(result->BytesPerLine) * size_t(result->Height));
    return tvkOk;
}

}  // namespace

short tvkClip(const TVK_BITMAP* bitmap, const int rect[4], Area* area)
{
    int clipped[4];
    const short result = tvkGetClippingRect(bitmap, rect, clipped);
    *area = {clipped[0], clipped[1], clipped[2], clipped[3]};
    return result;
}

int tvkSeenRow(const TVK_BITMAP& picture, int y)
{
    // Its own inverse: with 10 rows, 2 gives 7 and 7 gives 2.
    return picture.Origin & OriginBottom ? picture.Height - 1 - y : y;
}

short tvkStartResult(const TVK_BITMAP* from, int type, int width, int height, TVK_BITMAP* result)
{
    if (!tvkAllockRaw(result, type, from->Pack, width, height))
        return tvkNoMemory;
    tvkClearPadding(result);
    tvkCopyExtendedData(result, from);
    return tvkOk;
}

// Components of 10 and 12 bits lie in the low bits of their word.
short tvkCutToBytes(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // Keeps the top 8 bits: 1023 of 10 bits, 4095 of 12 and 65535 of 16 all become 255.
    const int bits = from->BitsPerComponent, shift = bits == 10 ? 2 : bits == 12 ? 4 : 8;
    return tvkBuild(from, to, from->Type, from->Width, from->Height, [&](TVK_BITMAP& result) {
        // The result has one byte per component, so its bytes per pixel count the components; the
        // source has two.
        const int components = from->Width * result.BytePerPixel;
        for (int y = 0; y < from->Height; ++y) {
            const unsigned char* const words = tvkRow(from, y);
            unsigned char* const bytes = tvkRow(&result, y);
            for (int i = 0; i < components; ++i) {
                uint16_t word;
                memcpy(&word, words + 2 * i, sizeof word);
                bytes[i] = (unsigned char)(word >> shift);
            }
        }
    });
}

short tvkWith(Pixels pixels, TVK_BITMAP* from, TVK_BITMAP* to, const Operation& work)
{
    if (pixels >= Pixels::Bytes && from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    if (pixels == Pixels::Rgb && from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    const bool isTooDeep = pixels != Pixels::AsStored && from->BitsPerComponent > 8;
    const short code = neededConversion(*from, pixels);
    // `work` is called nowhere else, so whatever it throws goes through tvkCatch, after a
    // conversion too.
    if (!isTooDeep && !code)
        return tvkCatch([&] { return work(from, to); });

    OwnedBitmap converted;
    if (const short stop =
            isTooDeep ? tvkCutToBytes(from, &converted) : tvkConvert(from, &converted, code, tvkDitherNone))
        return stop;
    // A deep picture may still have the wrong type after the cut, so the second pass checks again.
    // The null target makes the converted picture take the result, which then goes to `to` or
    // replaces `from`.
    if (const short stop = tvkWith(pixels, &converted, nullptr, work))
        return stop;
    return converted.handOver(from, to);
}

short tvkBuild(TVK_BITMAP* from, TVK_BITMAP* to, int type, int width, int height,
               const std::function<void(TVK_BITMAP&)>& build)
{
    OwnedBitmap result;
    if (const short stop = tvkStartResult(from, type, width, height, &result))
        return stop;
    if (const short stop = tvkTry([&] { build(result); }))
        return stop;
    return result.handOver(from, to);
}

short tvkRedraw(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels,
                const std::function<void(const TVK_BITMAP&, TVK_BITMAP&, const Area&)>& redraw)
{
    return tvkWith(pixels, from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        Area area;
        if (const short stop = tvkClip(source, rect, &area))
            return stop;
        OwnedBitmap result;
        if (const short stop = startRedraw(source, rect, &result))
            return stop;
        // The source stays whole until the hand-over, so redraw can still read the old value of a
        // pixel it has already redrawn.
        redraw(*source, result, area);
        return result.handOver(source, target);
    });
}

short tvkChange(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels,
                const std::function<void(TVK_BITMAP&, const Area&)>& change)
{
    return tvkWith(pixels, from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) -> short {
        Area area;
        if (const short stop = tvkClip(source, rect, &area))
            return stop;
        if (!target) {
            // If tvkWith converted the picture, this is the converted one, and the caller's is
            // still unchanged.
            change(*source, area);
            return tvkOk;
        }
        OwnedBitmap copy;
        if (const short stop = tvkCopy(source, &copy, nullptr))
            return stop;
        change(copy, area);
        return copy.handOver(source, target);
    });
}
