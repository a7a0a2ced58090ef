// Patterns of black diagonals.
#include <algorithm>

#include "libtvk/api/distort.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Calls draw(x, y, red, green, blue) for every pixel.
template <class Draw>
short drawPattern(TVK_BITMAP* from, TVK_BITMAP* to, const Draw& draw)
{
    return tvkChange(from, to, nullptr, Pixels::Shallow, [&](TVK_BITMAP& picture, const Area& area) {
        // Pictures of other types run through no rows and stay unchanged.
        for (int y = 0; y < area.height && picture.Type & tvkRgbTypes; ++y) {
            int x = 0;
            // x counts the calls, so the pixels must come from left to right.
            eachPixel(picture, {0, y, area.width, 1}, [&](auto&... channels) { draw(x++, y, channels...); });
        }
    });
}

}  // namespace

short tvkCrossHatching(TVK_BITMAP* from, TVK_BITMAP* to, int spacing)
{
    // At least 2, so that the remainders below never divide by 0.
    const int period = std::max(spacing, 2), secondLine = 5;
    return drawPattern(from, to, [=](int x, int y, uint8_t& red, uint8_t& green, uint8_t& blue) {
        const int luminance = tvkLuminance({red, green, blue, 0});
        // The darker the pixel, the more sets of lines apply: a luminance of 100 meets the first
        // three, and 255 stays white. x - y may be negative, but a multiple of the period still
        // leaves 0.
        const bool isOnLine = (luminance < 255 && (x + y) % period == 0) ||
                              (luminance < 178 && (x - y) % period == 0) ||
                              (luminance < 128 && (x + y - secondLine) % period == 0) ||
                              (luminance < 76 && (x - y - secondLine) % period == 0);
        red = green = blue = isOnLine ? 0 : 255;
    });
}

short tvkCrossStiching(TVK_BITMAP* from, TVK_BITMAP* to, int size)
{
    const int period = std::max(size, 2);
    return drawPattern(from, to, [=](int x, int y, uint8_t& red, uint8_t& green, uint8_t& blue) {
        // Draws both diagonals of each square: with a period of 4, column 1 is black in rows 1 and
        // 2. The other pixels keep their colour.
        if (x % period == y % period || x % period == period - 1 - y % period)
            red = green = blue = 0;
    });
}
