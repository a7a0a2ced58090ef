// Reads the rows of any picture as bytes, greys or colours, whatever its storage format. Each row stays valid
// until the next one is requested.
#pragma once

#include <cstdint>
#include <cstring>
#include <vector>

#include "libtvk/ops/frame/pixels.h"

struct Colour {
    uint8_t red, green, blue, alpha;
};

inline uint8_t tvkLuminance(const Colour& colour)
{
    return uint8_t((77 * colour.red + 150 * colour.green + 29 * colour.blue) >> 8);
}

// Squared RGB distance. The pixel is a Colour read as one word, so that loops vectorise.
inline int tvkSquaredDistance(uint32_t pixel, Colour colour)
{
    const int red = int(pixel & 255) - colour.red, green = int(pixel >> 8 & 255) - colour.green;
    const int blue = int(pixel >> 16 & 255) - colour.blue;
    return red * red + green * green + blue * blue;
}

// Convert between eight one-bit pixels (most significant bit first) and eight bytes of 0 or 1.
inline void tvkUnpackEight(uint8_t bits, uint8_t* bytes)
{
    const uint64_t eight = (bits * 0x8040201008040201 & 0x8080808080808080) >> 7;
    memcpy(bytes, &eight, sizeof eight);
}
inline uint8_t tvkPackEight(const uint8_t* bytes)
{
    uint64_t eight;
    memcpy(&eight, bytes, sizeof eight);
    return uint8_t(eight * 0x8040201008040201 >> 56);
}

// True for opaque grey with all 256 levels.
inline bool tvkIsPlainGrey(const TVK_BITMAP& picture)
{
    return picture.Type == tvkTypeGrey && picture.ColorUsed == 256 && picture.TransparentIndex < 0;
}

// True if the picture can contain transparent pixels.
inline bool tvkIsTransparent(const TVK_BITMAP& picture)
{
    return picture.Type & tvkAlphaTypes || picture.TransparentIndex >= 0 ||
           (picture.ColorMap && picture.ColorMap[tvkColorMapHasAlpha]);
}

// The colour of each byte value that ByteRows can return.
void tvkGetColours(const TVK_BITMAP& picture, Colour colours[256]);

// Converts pixels between true-colour layouts and plain grey. Missing alpha becomes opaque. Conversion to
// grey just takes the blue channel, so it suits only colours that are already grey.
class PixelMover {
public:
    PixelMover(int fromType, int toType);
    void move(const uint8_t* from, uint8_t* to, int pixels) const;

private:
    int fromSize, toSize;
    int source[4];  // byte of the old pixel for each byte of the new one, or -1
};

// One-bit, grey and palette pictures: one byte a pixel. Bits become 0 and 1.
class ByteRows {
public:
    explicit ByteRows(const TVK_BITMAP& picture);
    const uint8_t* row(int y);

private:
    const TVK_BITMAP& picture;
    std::vector<uint8_t> bytes;
};

class ColourRows {
public:
    explicit ColourRows(const TVK_BITMAP& picture);
    const Colour* row(int y);

private:
    const TVK_BITMAP& picture;
    ByteRows bytes;
    PixelMover mover;
    Colour meaning[256];
    std::vector<Colour> colours;
};

// Luminance from 0 to 255.
class GreyRows {
public:
    explicit GreyRows(const TVK_BITMAP& picture);
    const uint8_t* row(int y);

private:
    const TVK_BITMAP& picture;
    ByteRows bytes;
    ColourRows colours;
    uint8_t meaning[256];
    std::vector<uint8_t> greys;
};
