// Colour spaces that a file identifies by ITU-T H.273 code points instead of a profile.
#pragma once

#include <string>

// An equivalent ICC profile. Empty for what is shown as sRGB, which includes unknown code points.
std::string profileOfCodePoints(int primaries, int transfer);
