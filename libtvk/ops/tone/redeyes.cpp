/*
 * Takes the red out of the pupils in an ellipse that fills the given area of an RGB picture, in
 * place. tvkRedEyes visits the pixels of the area, keeps count of the position itself, and passes
 * those inside the ellipse to correct. That function judges each pixel alone and leaves those that
 * are not red enough unchanged.
 */
#include <algorithm>

#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/pixels.h"

namespace {

void darken(unsigned char& channel)
{
    // The subtraction is done in int, so 5 becomes 0 instead of wrapping round to 253.
    channel = (unsigned char)std::max(channel - 8, 0);
}

// Red that outshines green and blue becomes their mean; where it does so clearly, the pupil darkens too.
void correct(unsigned char& red, unsigned char& green, unsigned char& blue)
{
    const int strength = int(red * 0.5133333), blueStrength = int(blue * 0.1933333);
    // The margin of 18 lets moderately red pixels through. 200, 60, 50 has strength 102 against 60
    // and 9, so it is strong and becomes 47, 52, 42. 100, 60, 60 has only 51 against 60 and just
    // loses its red, giving 60, 60, 60.
    if (strength < green - 18 || strength < blueStrength - 18)
        return;
    const bool strong = strength >= green && strength >= blueStrength;
    red = (unsigned char)((green + blue) / 2);
    if (strong) {
        darken(red);
        darken(green);
        darken(blue);
    }
}

}  // namespace

short tvkRedEyes(TVK_BITMAP* bitmap, const int rect[4])
{
    if (!(bitmap->Type & tvkRgbTypes))
        return tvkUnsuitable;
    return tvkChange(bitmap, nullptr, rect, Pixels::Rgb, [](TVK_BITMAP& picture, const Area& area) {
        const int halfWidth = area.width / 2, halfHeight = area.height / 2;
        // Whole numbers; 0 when the area is too narrow for an ellipse.
        const double acrossSquared = double(int64_t(halfWidth) * area.width / 2);
        // The square of half the height: 5 * 10 / 2 = 25 for a height of 10.
        const double downSquared = double(int64_t(halfHeight) * area.height / 2);
        if (acrossSquared == 0 || downSquared == 0)
            return;
        int x = 0, y = 0;
        eachPixel(picture, area, [&](unsigned char& red, unsigned char& green, unsigned char& blue) {
            const double dx = x - halfWidth, dy = y - halfHeight;
            if (dy * dy / downSquared + dx * dx / acrossSquared < 1)
                correct(red, green, blue);
            // The callback gets no coordinates, so this count relies on pixels arriving row by
            // row, from left to right.
            if (++x == area.width) {
                x = 0;
                ++y;
            }
        });
    });
}
