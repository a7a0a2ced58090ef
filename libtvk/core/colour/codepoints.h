// Colour spaces that a file names by the numbers of ITU-T H.273, in place of a profile.
#pragma once

#include <string>

// The profile that says the same. Empty for what is shown as sRGB, which includes unknown numbers.
std::string profileOfCodePoints(int primaries, int transfer);
