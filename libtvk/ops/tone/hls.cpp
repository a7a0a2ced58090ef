#include <algorithm>

#include "libtvk/api/tone.h"

void tvkRgbToHls(int red, int green, int blue, double* hue, double* lightness, double* saturation)
{
    const double r = red / 255., g = green / 255., b = blue / 255.;
    const double most = std::max({r, g, b}), least = std::min({r, g, b}), range = most - least;
    *lightness = (most + least) / 2;
    *hue = *saturation = 0;
    if (range == 0)
        return;
    *saturation = range / (*lightness <= 0.5 ? most + least : 2 - most - least);
    const double sixth = r == most ? (g - b) / range : g == most ? (b - r) / range + 2 : (r - g) / range + 4;
    *hue = sixth < 0 ? sixth * 60 + 360 : sixth * 60;
}
