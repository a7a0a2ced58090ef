// Colour spaces that a file describes by ITU-T H.273 code points or by numbers instead of a profile.
#pragma once

#include <array>
#include <string>

// An equivalent ICC profile. Empty for what is shown as sRGB, which includes unknown code points.
std::string profileOfCodePoints(int primaries, int transfer);

// x and y of white, red, green and blue.
typedef std::array<double, 8> Chromaticities;
// An ICC profile with these colours. Empty for those of sRGB, whatever the gamma.
std::string profileOfChromaticities(const Chromaticities& colours, double gamma);
