// Pictures made in code, and what a person would see at a pixel.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "libtvk/api/bitmap.h"

typedef std::vector<std::vector<int>> Numbers;

// A TVK_BITMAP that frees itself.
struct Picture : TVK_BITMAP {
    Picture() : TVK_BITMAP() {}
    // The bytes of each row; a one-bit picture has a number for each pixel.
    Picture(int type, const Numbers& rows);
    Picture(const Picture& other);
    ~Picture() { tvkFree(this); }
    Picture& operator=(const Picture&) = delete;

    Picture& colours(const Numbers& list);  // red, green, blue and perhaps alpha
    Picture& used(int count);
    Picture& transparent(int index);
};

typedef std::array<int, 4> Colour;  // red, green, blue, alpha

// Red, green, blue and alpha of a pixel of any type.
Colour colourAt(const TVK_BITMAP& bitmap, int x, int y);

// A picture with soft gradients and hard edges, different at every pixel: a row, a column or a channel in the
// wrong place shows. Palette pictures have `colours` colours.
void paint(TVK_BITMAP* bitmap, int type, int width, int height, int colours = 256);

// Gives it metadata of a tvkMetadataType.
void addBlock(TVK_BITMAP* bitmap, int type, const std::string& data);

// Empty if the sizes match and no channel differs by more than the tolerance; otherwise describes the first
// difference.
std::string difference(const TVK_BITMAP& expected, const TVK_BITMAP& found, int tolerance);
// The stored bytes of a pixel, or its bit.
std::string pixelText(const TVK_BITMAP& bitmap, int x, int y);

// Empty when the pictures are the same in all that a file can keep: type, colours, comment and metadata too.
std::string exactDifference(const TVK_BITMAP& expected, const TVK_BITMAP& found);
