#include "libtvk/core/rows/palettes.h"

#include <algorithm>

namespace {

const int atariKinds = PaletteAtariSt | PaletteAtariSte | PaletteAtariTt;

// The positions of a colour's components in the stored palette.
struct PalettePlaces {
    int channels = 3;
    int order[4] = {0, 1, 2, 3};
    bool separate;
    int count;

    PalettePlaces(int kind, int colours) : separate(kind & PaletteSeparate), count(colours)
    {
        if (kind & (PaletteRgba | PaletteAbgr | PaletteBgra))
            channels = 4;
        if (kind & (PaletteBgr | PaletteBgra))
            std::swap(order[0], order[2]);
        else if (kind & PaletteAbgr)
            std::reverse(order, order + 4);
    }

    int of(int colour, int channel) const
    {
        return separate ? order[channel] * count + colour : colour * channels + order[channel];
    }
};

// Atari colours are big-endian words with 3 or 4 bits per channel. The STE stores its extra, least
// significant bit in the top bit of the nibble, which the older ST does not use.
int atariLevel(int kind, int nibble)
{
    if (kind & PaletteAtariSt)
        return (nibble & 7) * 255 / 7;
    return 17 * (kind & PaletteAtariSte ? (nibble << 1 & 14) | nibble >> 3 : nibble);
}

int atariNibble(int kind, int level)
{
    if (kind & PaletteAtariSt)
        return (level * 7 + 127) / 255;
    const int nibble = (level * 15 + 127) / 255;
    return kind & PaletteAtariSte ? nibble >> 1 | (nibble << 3 & 8) : nibble;
}

}  // namespace

void tvkReadPalette(int kind, int bits, const unsigned char* palette, int count, unsigned char* map)
{
    if (kind & atariKinds) {
        for (int i = 0; i < count; ++i)
            for (int c = 0; c < 3; ++c) {
                const int nibble = palette[2 * i + (c > 0)] >> (c == 1 ? 4 : 0) & 15;
                map[256 * c + i] = (unsigned char)atariLevel(kind, nibble);
            }
        return;
    }
    const PalettePlaces places(kind, count);
    const int valueBytes = bits > 8 ? 2 : 1, highest = (1 << std::clamp(bits, 1, 8)) - 1;
    // Some files hold bytes where their format has words.
    bool highBytes = false;
    for (int i = 0; valueBytes == 2 && i < count * places.channels; ++i)
        highBytes |= palette[2 * i + 1] != 0;
    for (int i = 0; i < count; ++i)
        for (int c = 0; c < places.channels; ++c) {
            const int value = palette[places.of(i, c) * valueBytes + highBytes];
            map[256 * c + i] = (unsigned char)(std::min(value, highest) * 255 / highest);
        }
    // Many files leave the fourth byte at 0: it is alpha only when it differs between colours.
    const unsigned char* const alpha = map + 768;
    const bool differs = std::any_of(alpha, alpha + count, [&](int a) { return a != alpha[0]; });
    map[tvkColorMapHasAlpha] = places.channels == 4 && (differs || kind & PaletteSureAlpha);
}

void tvkWritePalette(int kind, int bits, const unsigned char* map, int count, unsigned char* palette)
{
    if (kind & atariKinds) {
        for (int i = 0; i < count; ++i) {
            const int red = atariNibble(kind, map[i]), green = atariNibble(kind, map[256 + i]),
                      blue = atariNibble(kind, map[512 + i]);
            palette[2 * i] = (unsigned char)red;
            palette[2 * i + 1] = (unsigned char)(green << 4 | blue);
        }
        return;
    }
    const PalettePlaces places(kind, count);
    const int valueBytes = bits > 8 ? 2 : 1;
    for (int i = 0; i < count; ++i)
        for (int c = 0; c < places.channels; ++c) {
            const bool opaque = c == 3 && !map[tvkColorMapHasAlpha];
            // With 16-bit values, 255 becomes 65535.
            memset(palette + ptrdiff_t(places.of(i, c)) * valueBytes, opaque ? 255 : map[256 * c + i],
                   size_t(valueBytes));
        }
}
