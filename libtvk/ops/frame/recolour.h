// For changes where the new colour of a pixel depends on all its channels, and on nothing else:
//
//     return tvkRecolour(from, to, rect, Pixels::Rgb, [=](Rgb old) { return Rgb{old.green, old.red, 0}; });
//
// Alpha is preserved and CMYK is refused. The loop vectorises if the callback has no branches and captures by
// value.
#pragma once

#include <algorithm>

#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/frame.h"

// From 0 to 255.
struct Rgb {
    int red, green, blue;

    int most() const { return std::max(red, std::max(green, blue)); }
    int least() const { return std::min(red, std::min(green, blue)); }
    int lightness() const { return (most() + least()) >> 1; }
    int luminance() const { return (77 * red + 150 * green + 29 * blue) >> 8; }
    Rgb towards(const Rgb& other, int percent) const
    {
        const auto mixed = [=](int from, int to) { return (percent * to + (100 - percent) * from) / 100; };
        return {mixed(red, other.red), mixed(green, other.green), mixed(blue, other.blue)};
    }
};

inline int tvkLimitToByte(int value)
{
    return std::min(std::max(value, 0), 255);
}

// Integer division for dividends of up to 24 bits. Uses floats because SIMD has no integer division.
inline int tvkQuotient(int dividend, int divisor)
{
    return int(float(dividend) / float(divisor));
}

// Returns Pixels::Bytes for a palette picture, otherwise `others`. tvkRecolour then changes the colour map,
// ignoring the rectangle, and the picture keeps its palette type.
inline Pixels tvkPaletteOr(Pixels others, const TVK_BITMAP& picture)
{
    return picture.Type == tvkTypePalette ? Pixels::Bytes : others;
}

// Red is in the lowest byte of a pixel, alpha in the highest.
typedef std::function<void(uint32_t* pixels, int count)> RowChange;
short tvkRecolourRows(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels,
                      const RowChange& change);

inline Rgb tvkRgbOf(uint32_t pixel)
{
    return {int(pixel & 255), int(pixel >> 8 & 255), int(pixel >> 16 & 255)};
}

// Replaces the pixel's colour and keeps its alpha.
inline uint32_t tvkWithRgb(uint32_t pixel, const Rgb& colour)
{
    return (pixel & 0xff000000) | uint32_t(colour.red | colour.green << 8 | colour.blue << 16);
}

// For changes that also depend on position: change(pixels, y) gets each row of the area, packed as for
// RowChange, and its display row. For true colour and plain grey.
void tvkEachRow(TVK_BITMAP& picture, const Area& area, const std::function<void(uint32_t*, int)>& change);

template <class Change>
TVK_FAST __attribute__((flatten)) void tvkRecolourRow(uint32_t* pixels, int count, const Change change)
{
    for (int x = 0; x < count; ++x)
        pixels[x] = tvkWithRgb(pixels[x], change(tvkRgbOf(pixels[x])));
}

template <class Change>
short tvkRecolour(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels, const Change& change)
{
    return tvkRecolourRows(from, to, rect, pixels,
                           [&](uint32_t* row, int count) { tvkRecolourRow(row, count, change); });
}

// The no-op operation: checks the rectangle and copies the picture to `to`, if given.
short tvkLeaveAsItIs(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
