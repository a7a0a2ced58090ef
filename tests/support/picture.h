// Pictures made in code, and what a person would see at a pixel.
#pragma once

#include <array>
#include <string>

#include "libtvk/tvk.h"

// Releases what the record owns.
struct Picture : TVK_BITMAP {
    Picture() : TVK_BITMAP() {}
    ~Picture() { tvkFree(this); }
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;
};

typedef std::array<int, 4> Colour;  // red, green, blue, alpha

// Red, green, blue and alpha of a pixel of any type.
Colour colourAt(const TVK_BITMAP& bitmap, int x, int y);

// A picture with soft gradients and hard edges, different at every pixel: a row, a column or a channel in the
// wrong place shows. Palette pictures have `colours` colours.
void paint(TVK_BITMAP* bitmap, int type, int width, int height, int colours = 256);

// The largest difference of any channel; a text that says where when the sizes differ or it is above the
// tolerance.
std::string difference(const TVK_BITMAP& expected, const TVK_BITMAP& found, int tolerance);
