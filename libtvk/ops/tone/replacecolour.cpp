#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "libtvk/api/tone.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// A palette with the greys as they look.
short giveColorMap(TVK_BITMAP* grey)
{
    unsigned char* const map = static_cast<unsigned char*>(tvkColorMapAllock(tvkTypePalette));
    if (!map)
        return tvkNoMemory;
    Colour colours[256];
    tvkGetColours(*grey, colours);
    for (int i = 0; i < 256; ++i)
        map[i] = map[256 + i] = map[512 + i] = colours[i].red;
    grey->ColorMap = map;
    grey->Type = tvkTypePalette;
    return tvkOk;
}

void replaceEntries(TVK_BITMAP& picture, const unsigned char from[3], const unsigned char to[3])
{
    unsigned char* const map = picture.ColorMap;
    for (int i = 0; i < std::min<int>(picture.ColorUsed, 256); ++i)
        if (map[i] == from[0] && map[256 + i] == from[1] && map[512 + i] == from[2])
            for (int plane = 0; plane < 3; ++plane)
                map[256 * plane + i] = to[plane];
}

TVK_FAST
void replaceNear(Colour* row, int pixels, const Colour& from, const Colour& to, int limit)
{
    uint32_t replacement;
    memcpy(&replacement, &to, sizeof replacement);
    const int red = from.red, green = from.green, blue = from.blue;
    for (int x = 0; x < pixels; ++x) {
        uint32_t pixel;
        memcpy(&pixel, row + x, sizeof pixel);
        const int r = int(pixel & 255) - red, g = int(pixel >> 8 & 255) - green;
        const int b = int(pixel >> 16 & 255) - blue;
        const uint32_t alpha = pixel & 0xff000000;
        pixel = r * r + g * g + b * b < limit ? replacement | alpha : pixel;
        memcpy(row + x, &pixel, sizeof pixel);
    }
}

short replace(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3], int tolerance)
{
    if (bitmap->Type == tvkTypeGrey)
        if (const short stop = giveColorMap(bitmap))
            return stop;
    if (bitmap->Type == tvkTypePalette)
        replaceEntries(*bitmap, from, to);
    if (!(bitmap->Type & tvkRgbTypes))
        return tvkOk;

    const int farthest = 442;  // from black to white, rounded up
    const int near = std::clamp(tolerance, -farthest, farthest);
    return tvkTry([&] {
        const PixelMover reader(bitmap->Type, tvkTypeRgba), writer(tvkTypeRgba, bitmap->Type);
        std::vector<Colour> colours(size_t(bitmap->Width));
        uint8_t* const bytes = &colours[0].red;
        for (int y = 0; y < bitmap->Height; ++y) {
            reader.move(tvkRow(bitmap, y), bytes, bitmap->Width);
            replaceNear(colours.data(), bitmap->Width, {from[0], from[1], from[2], 0},
                        {to[0], to[1], to[2], 0}, near ? near * near : 1);
            writer.move(bytes, tvkRow(bitmap, y), bitmap->Width);
        }
    });
}

}  // namespace

short tvkReplaceColorEx(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3],
                        int tolerance)
{
    return tvkInBytes(bitmap, nullptr,
                      [&](TVK_BITMAP* bytes, TVK_BITMAP*) { return replace(bytes, from, to, tolerance); });
}

short tvkReplaceColor(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3])
{
    return tvkReplaceColorEx(bitmap, from, to, 0);
}
