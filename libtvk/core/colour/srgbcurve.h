// The transfer curve of sRGB.
#pragma once

#include <cmath>

// The level for an amount of light; both are from 0 to 1.
inline double srgbLevel(double light)
{
    return light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}
