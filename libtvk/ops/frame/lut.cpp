/*
 * Maps each colour byte through a table. Palette pictures keep their indices and have their colour
 * map changed, for the whole picture whatever the rectangle; other pictures are changed byte by
 * byte within the area. The single-table and 768-byte entry points copy their tables and go
 * through tvkApplyLuts.
 */
#include "libtvk/ops/frame/lut.h"

#include <cstring>

#include "libtvk/ops/frame/frame.h"

namespace {

// Rescales a table for a grey picture that has fewer than 256 levels.
Lut forLevels(const Lut& lut, int levels)
{
    // At least 1, as it is a divisor below. With 16 levels, level 5 reads entry 85; if that holds
    // 170, the result is 10. Levels above the top would read past the table, so they give 0.
    const int top = std::max(levels, 2) - 1;
    return tvkLutOf([&](int level) { return level > top ? 0 : top * lut[size_t(level * 255 / top)] / 255; });
}

// A table for each of the Size bytes of a pixel. Storing eight bytes at once is faster than storing each.
template <int Size>
void mapRow(const Lut* luts, uint8_t* bytes, int pixels)
{
    int x = 0;
    for (; x + 8 <= pixels; x += 8, bytes += 8 * Size) {
#pragma GCC unroll 4
        for (int word = 0; word < Size; ++word) {
            uint64_t mapped = 0;
#pragma GCC unroll 8
            // Tables follow the position in the pixel, not in the word: with Size 3, the second
            // word starts with byte 8, which is channel 2. Shifting by 8 * i puts byte i in its
            // place on a little-endian processor.
            for (int i = 0; i < 8; ++i)
                mapped |= uint64_t(luts[(8 * word + i) % Size][bytes[8 * word + i]]) << 8 * i;
            memcpy(bytes + 8 * word, &mapped, sizeof mapped);
        }
    }
    // `bytes` has moved on with x, so this starts at a whole pixel, with at most 7 left.
    for (int i = 0; i < (pixels - x) * Size; ++i)
        bytes[i] = luts[i % Size][bytes[i]];
}

void mapPalette(TVK_BITMAP& picture, const Lut& red, const Lut& green, const Lut& blue)
{
    const int used = std::clamp<int>(picture.ColorUsed, 0, 256);
    mapRow<1>(&red, picture.ColorMap, used);
    mapRow<1>(&green, picture.ColorMap + 256, used);
    mapRow<1>(&blue, picture.ColorMap + 512, used);
}

void mapPixels(TVK_BITMAP& picture, const Area& area, const Lut& red, const Lut& green, const Lut& blue)
{
    int atRed, atGreen, atBlue, atAlpha;
    GetComponentIndex(&picture, &atRed, &atGreen, &atBlue, &atAlpha);
    Lut luts[4];
    if (atAlpha >= 0)
        luts[atAlpha] = tvkLutOf([](int level) { return level; });
    // In grey pictures all three indices are 0, so red must be stored last to be the table that
    // counts.
    luts[atBlue] = blue;
    luts[atGreen] = green;
    luts[atRed] = picture.Type == tvkTypeGrey ? forLevels(red, picture.ColorUsed) : red;
    const int size = picture.BytePerPixel;
    const auto map = size == 1 ? mapRow<1> : size == 3 ? mapRow<3> : mapRow<4>;
    for (int y = area.y; y < area.y + area.height; ++y)
        map(luts, tvkRow(&picture, y) + ptrdiff_t(area.x) * size, area.width);
}

Lut copyOf(const unsigned char table[256])
{
    return tvkLutOf([&](int level) { return table[level]; });
}

}  // namespace

short tvkApplyLuts(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Lut& red, const Lut& green,
                   const Lut& blue)
{
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    // A transparent grey would change, and others might become it.
    const bool needsAlpha = from->Type == tvkTypeGrey && from->TransparentIndex >= 0;
    return tvkChange(from, to, rect, needsAlpha ? Pixels::Colours : Pixels::Bytes,
                     [&](TVK_BITMAP& picture, const Area& area) {
                         if (picture.Type == tvkTypePalette)
                             mapPalette(picture, red, green, blue);
                         else
                             mapPixels(picture, area, red, green, blue);
                     });
}

short tvkApplyLut(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char table[256])
{
    const Lut lut = copyOf(table);
    return tvkApplyLuts(from, to, rect, lut, lut, lut);
}

short tvkApplyLutMore(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char tables[768])
{
    return tvkApplyLuts(from, to, rect, copyOf(tables), copyOf(tables + 256), copyOf(tables + 512));
}
