/*
 * Pastes a rectangle of one picture into another, with an opacity and, if wanted, the source's
 * alpha. tvkBitblt clips the rectangle, works out the overlap and brings both pictures down to 8
 * bits per component. It then tries a plain copy, and only if that does not apply does it convert
 * the destination where needed and mix row by row. Mixing is done on RGBA pixels, which are read
 * from the destination's own type and written back to it. The destination is changed in place and
 * may end up with another type.
 */
#include "libtvk/ops/compose/blit.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "libtvk/api/compose.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/mix.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Empty if the pictures do not overlap.
Pasted findPlace(const Area& area, const TVK_BITMAP& to, int64_t x, int64_t y)
{
    // The sums are done in 64 bits, because a position near the limit of int plus a width would
    // overflow.
    const int64_t left = std::max<int64_t>(x, 0), right = std::min<int64_t>(x + area.width, to.Width);
    const int64_t top = std::max<int64_t>(y, 0), bottom = std::min<int64_t>(y + area.height, to.Height);
    if (left >= right || top >= bottom)
        return {};
    // What is cut off at the left or top of the destination is skipped in the source too. With x =
    // -10, an area of 100 columns from column 5 and a destination 50 wide, columns 15 to 64 of the
    // source go to columns 0 to 49.
    return {int(area.x + left - x), int(area.y + top - y), int(left), int(top),
            int(right - left),      int(bottom - top)};
}

// The conversion that a destination without true colour needs to hold the source's colours and their blends.
short neededConversion(const TVK_BITMAP& from, const TVK_BITMAP& to)
{
    // This comes before the source's type, because the destination's see-through pixels need an
    // alpha channel to stay see-through.
    if (to.TransparentIndex >= 0)
        return tvkToRgba;
    switch (from.Type) {
        case tvkTypeGrey:
            return to.Type == tvkTypeGrey ? tvkToGrey : tvkToRgb;
        case tvkTypeRgba:
            return tvkToRgba;
        case tvkTypeBgr:
            return tvkToBgr;
        case tvkTypeAbgr:
            return tvkToAbgr;
        case tvkTypeBgra:
            return tvkToBgra;
        case tvkTypeArgb:
            return tvkToArgb;
        default:
            return tvkToRgb;
    }
}

uint32_t load(const Colour& colour)
{
    // The row loops rely on red being in the lowest byte and alpha in the highest, as a
    // little-endian machine loads the four bytes.
    uint32_t pixel;
    memcpy(&pixel, &colour, sizeof pixel);
    return pixel;
}

// The destination keeps its alpha. With useAlpha, the source's alpha scales the opacity.
TVK_FAST
void mixRow(const Colour* over, Colour* under, int pixels, uint32_t opacity, bool useAlpha)
{
    // Or-ing with 255 turns every alpha into full alpha, so the loop needs no branch. An opacity
    // of 128 with an alpha of 128 gives a weight of 64 if alpha is used, and 128 if not.
    const uint32_t alphaByte = 0xff000000, ignored = useAlpha ? 0 : 255;
    for (int x = 0; x < pixels; ++x) {
        const uint32_t source = load(over[x]), target = load(under[x]);
        const uint32_t weight = tvkDividedBy255(opacity * (source >> 24 | ignored));
        // The mix also covers the alpha byte, so the destination's alpha is put back afterwards.
        const uint32_t mixed = (tvkMix(source, target, weight) & ~alphaByte) | (target & alphaByte);
        memcpy(under + x, &mixed, sizeof mixed);
    }
}

// Source-over compositing onto a row that may itself be transparent.
TVK_FAST
void layRow(const Colour* over, Colour* under, int pixels, uint32_t opacity)
{
    for (int x = 0; x < pixels; ++x) {
        const uint32_t source = load(over[x]), target = load(under[x]);
        const int weight = int(tvkDividedBy255(opacity * (source >> 24)));
        // Here rest is what still shows of the target, and sum is the new alpha times 255. A
        // weight of 128 over an opaque target gives 32640 + 127 * 255 = 65025, which is alpha 255.
        // Over a fully transparent target rest is 0, so the source's colour comes through
        // undiluted.
        const int rest = (255 - weight) * int(target >> 24), sum = 255 * weight + rest;
        // If both pixels are fully transparent, sum is 0 and must not become the divisor.
        const float parts = float(std::max(sum, 1));
        uint32_t mixed = tvkDividedBy255(uint32_t(sum)) << 24;
        for (int shift = 0; shift < 24; shift += 8) {
            // The amount is at most 255 * 255 * 255 = 16581375. That is below 2 to the power of
            // 24, so a float holds it exactly.
            const int amount = int(source >> shift & 255) * weight * 255 + int(target >> shift & 255) * rest;
            mixed |= uint32_t(int(float(amount) / parts)) << shift;
        }
        // Branch-free, so that the loop vectorises.
        const uint32_t covered = 0 - uint32_t(weight != 0);
        // Where the source adds nothing, the target is kept bit for bit, including the colour of a
        // fully transparent pixel.
        mixed = (mixed & covered) | (target & ~covered);
        memcpy(under + x, &mixed, sizeof mixed);
    }
}

// Into a picture of true colours or plain grey.
void pasteColours(const TVK_BITMAP& from, TVK_BITMAP& to, const Pasted& place, uint32_t opacity,
                  bool useAlpha)
{
    // If no pixel can let the destination through, the old pixels need not be read at all.
    const bool opaque = opacity == 255 && !(useAlpha && tvkIsTransparent(from));
    // Only layRow can raise the destination's alpha. A destination without alpha, or a paste that
    // ignores alpha, goes through mixRow.
    const bool lays = useAlpha && to.Type & tvkAlphaTypes;
    // Transparent palette entries have no meaningful colour, so their alpha is always used.
    const bool weakens = useAlpha || !(from.Type & tvkAlphaTypes);
    const PixelMover reader(to.Type, tvkTypeRgba), writer(tvkTypeRgba, to.Type);
    ColourRows rows(from);
    std::vector<Colour> mixed(size_t(place.width));
    uint8_t* const bytes = &mixed[0].red;
    for (int y = 0; y < place.height; ++y) {
        const Colour* const source = rows.row(tvkSeenRow(from, place.fromY + y)) + place.fromX;
        uint8_t* const target =
            tvkRow(&to, tvkSeenRow(to, place.toY + y)) + ptrdiff_t(place.toX) * to.BytePerPixel;
        if (opaque) {
            writer.move(&source->red, target, place.width);
            continue;
        }
        // The target row is brought to RGBA, mixed in the buffer and converted back. In a grey
        // picture it stays grey, because tvkBitblt lets only grey sources mix into grey.
        reader.move(target, bytes, place.width);
        if (lays)
            layRow(source, mixed.data(), place.width, opacity);
        else
            mixRow(source, mixed.data(), place.width, opacity, weakens);
        writer.move(bytes, target, place.width);
    }
}

// Fast path for pictures of the same type that need no blending. Returns false if it does not apply.
bool pasteUnchanged(const TVK_BITMAP& from, TVK_BITMAP& to, const Pasted& place, bool useAlpha)
{
    const bool seeThrough = useAlpha && tvkIsTransparent(from);
    if (from.Type != to.Type)
        return false;
    if (from.Type == tvkTypePalette) {
        // A single transparent index can be handled by leaving its pixels out, but a palette with
        // alpha may hold half-transparent entries that need real mixing.
        if (seeThrough && from.ColorMap[tvkColorMapHasAlpha])
            return false;
        tvkPasteIndexes(from, to, place, useAlpha ? from.TransparentIndex : -1);
        return true;
    }
    // Grey values are levels out of ColorUsed, so the same byte means another brightness if the
    // counts differ.
    if (seeThrough || (from.Type == tvkTypeGrey && from.ColorUsed != to.ColorUsed))
        return false;
    for (int y = 0; y < place.height; ++y)
        tvkCopyPixels(&from, place.fromX, tvkSeenRow(from, place.fromY + y), &to, place.toX,
                      tvkSeenRow(to, place.toY + y), place.width);
    return true;
}

}  // namespace

short tvkBitblt(TVK_BITMAP* from, const int rect[4], TVK_BITMAP* to, int x, int y, int opacity, int useAlpha)
{
    Area area;
    if (const short stop = tvkClip(from, rect, &area))
        return stop;
    // The overlap is found before anything is converted, so a paste that misses the destination
    // leaves it unchanged and still succeeds.
    const Pasted place = findPlace(area, *to, x, y);
    if (place.width == 0)
        return tvkOk;
    // The source itself is not altered: an 8-bit copy takes its place, and the call starts again
    // with the same rectangle.
    if (from->BitsPerComponent > 8) {
        OwnedBitmap bytes;
        if (const short stop = tvkCutToBytes(from, &bytes))
            return stop;
        return tvkBitblt(&bytes, rect, to, x, y, opacity, useAlpha);
    }
    // Unlike the source, the destination is cut down in place, as it is about to be changed
    // anyway.
    if (to->BitsPerComponent > 8)
        if (const short stop = tvkCutToBytes(to, nullptr))
            return stop;

    // Only the low eight bits count, which keeps the products in the row loops within range.
    opacity &= 255;
    // This has to run before the conversion below, which could change the destination's type and
    // so rule out the plain copy. It also lets two CMYK pictures through, as long as nothing needs
    // mixing.
    if (opacity == 255 && pasteUnchanged(*from, *to, place, useAlpha))
        return tvkOk;
    if ((from->Type | to->Type) & tvkTypeCmyk)
        return tvkUnsuitable;
    // Grey mixed with grey gives grey, so a plain grey destination can keep its type.
    const bool staysGrey = from->Type == tvkTypeGrey && tvkIsPlainGrey(*to);
    if (!(to->Type & tvkRgbTypes) && !staysGrey)
        if (const short stop = tvkConvert(to, nullptr, neededConversion(*from, *to), tvkDitherNone))
            return stop;
    return tvkTry([&] { pasteColours(*from, *to, place, uint32_t(opacity), useAlpha); });
}
