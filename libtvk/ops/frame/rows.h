// Rows of any picture as bytes, greys or colours, for operations that ask what a pixel looks like and not how
// it is stored. Each row stays valid until the next one is asked for.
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

// In red, green and blue. The pixel is a Colour read as one word, which lets loops do several at once.
inline int tvkSquaredDistance(uint32_t pixel, Colour colour)
{
    const int red = int(pixel & 255) - colour.red, green = int(pixel >> 8 & 255) - colour.green;
    const int blue = int(pixel >> 16 & 255) - colour.blue;
    return red * red + green * green + blue * blue;
}

// Eight pixels of one bit, the first one on top, and the same as bytes of 0 and 1.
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

// Its bytes are greys from 0 to 255.
inline bool tvkIsPlainGrey(const TVK_BITMAP& picture)
{
    return picture.Type == tvkTypeGrey && picture.ColorUsed == 256 && picture.TransparentIndex < 0;
}

// Some pixels may let the ground show through.
inline bool tvkIsTransparent(const TVK_BITMAP& picture)
{
    return picture.Type & tvkAlphaTypes || picture.TransparentIndex >= 0 ||
           (picture.ColorMap && picture.ColorMap[tvkColorMapHasAlpha]);
}

// What each byte of a row of ByteRows stands for.
void tvkGetColours(const TVK_BITMAP& picture, Colour colours[256]);

// Moves pixels between true-colour layouts and plain grey. What has no alpha is opaque, and a colour becomes
// its blue when it goes to grey: this is for colours that are grey.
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
