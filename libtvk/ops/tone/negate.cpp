/*
 * Turns a picture, or an area of it, into its negative. Bit, RGB and plain grey pictures are
 * inverted in place by flipping bits, and other types go through a lookup table. For the flipping,
 * invert goes row by row and hands each span to invertBits or invertBytes, with a mask that spares
 * the alpha channel.
 */
#include <cstring>

#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/lut.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Inverts the bits of the mask, which repeats every four bytes.
TVK_FAST
void invertBytes(uint8_t* bytes, size_t count, uint32_t mask)
{
    for (size_t i = 0; i < count / 4; ++i) {
        uint32_t four;
        memcpy(&four, bytes + 4 * i, sizeof four);
        four ^= mask;
        memcpy(bytes + 4 * i, &four, sizeof four);
    }
    // The rest of fewer than four bytes ignores the mask, so a mask that spares alpha needs a
    // count divisible by four.
    for (size_t i = count - count % 4; i < count; ++i)
        bytes[i] = uint8_t(~bytes[i]);
}

void invertBits(uint8_t* row, int start, int end)
{
    const int first = start / 8, last = (end - 1) / 8;
    // Whole bytes are inverted first. With start 3, the mask 0xe0 then flips the top three bits
    // back; with end 10, the mask 0x3f does so for the low six bits of the last byte.
    invertBytes(row + first, size_t(last - first + 1), ~0u);
    // Restore the bits before the start and after the end.
    row[first] ^= uint8_t(0xff00 >> start % 8);
    row[last] ^= uint8_t(0x7f >> (end - 1) % 8);
}

void invert(TVK_BITMAP& picture, const Area& area)
{
    int red, green, blue, alpha;
    GetComponentIndex(&picture, &red, &green, &blue, &alpha);
    // Alpha at byte 3 gives the mask 0x00ffffff, which leaves that byte of each pixel alone.
    const uint32_t colourBits = alpha < 0 ? ~0u : ~(0xffu << 8 * alpha);
    const size_t size = picture.BytePerPixel;
    for (int y = area.y; y < area.y + area.height; ++y) {
        uint8_t* const row = tvkRow(&picture, y);
        if (picture.Type == tvkTypeBit)
            invertBits(row, area.x, area.x + area.width);
        else
            invertBytes(row + size_t(area.x) * size, size_t(area.width) * size, colourBits);
    }
    // Inverting every pixel swaps the meanings of 0 and 1, so the transparent index must swap too.
    // After a partial inversion no single index would fit, and it stays.
    if (picture.Type == tvkTypeBit && picture.TransparentIndex >= 0 && area.width == picture.Width &&
        area.height == picture.Height)
        picture.TransparentIndex ^= 1;
}

}  // namespace

short tvkNegate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    if (from->Type & (tvkTypeBit | tvkRgbTypes) || tvkIsPlainGrey(*from))
        return tvkChange(from, to, rect, Pixels::Shallow, invert);
    return tvkApplyLut(from, to, rect, tvkLutOf([](int level) { return 255 - level; }).data());
}
