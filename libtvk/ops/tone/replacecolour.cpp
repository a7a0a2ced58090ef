/*
 * Replaces a colour in a picture, or hides it by setting its alpha to 0. For replacing, grey
 * pictures first become palette pictures, palettes are changed entry by entry, and RGB pictures
 * pass row by row through a buffer of four-byte colours. Hiding works on an RGBA copy instead.
 * Both ways share replaceNear, whose mask decides whether the alpha or the colour of a matching
 * pixel survives.
 */
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "libtvk/api/pixeltype.h"
#include "libtvk/api/tone.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Turns a grey picture into a palette picture that looks the same.
short giveColorMap(TVK_BITMAP* grey)
{
    unsigned char* const map = static_cast<unsigned char*>(tvkColorMapAllock(tvkTypePalette));
    // Nothing in the picture has changed yet, so it is still a valid grey picture after this
    // failure.
    if (!map)
        return tvkNoMemory;
    Colour colours[256];
    // The colours must be read before the map and the type are replaced below, since they describe
    // the grey picture.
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
    // The map holds 256 reds, then 256 greens, then 256 blues. Entries must match exactly, and
    // duplicates of the colour are all replaced.
    for (int i = 0; i < std::min<int>(picture.ColorUsed, 256); ++i)
        if (map[i] == from[0] && map[256 + i] == from[1] && map[512 + i] == from[2])
            for (int plane = 0; plane < 3; ++plane)
                map[256 * plane + i] = to[plane];
}

const uint32_t alphaByte = 0xff000000;

// In pixels near the colour `from`, the bits in the mask `kept` are preserved and the others are taken from
// `to`.
TVK_FAST
void replaceNear(Colour* row, int pixels, const unsigned char from[3], int tolerance, uint32_t kept,
                 const Colour& to)
{
    const int farthest = 442;  // from black to white, rounded up
    // The limit is a squared distance, and the test is for less than it. Tolerance 0 becomes 1,
    // which lets only exact matches through; 10 becomes 100. A negative tolerance acts like its
    // positive value. At 442 the limit of 195364 exceeds the 195075 between black and white, so
    // every colour matches.
    const int near = std::clamp(tolerance, -farthest, farthest), limit = near ? near * near : 1;
    uint32_t replacement;
    memcpy(&replacement, &to, sizeof replacement);
    const Colour key = {from[0], from[1], from[2], 0};
    for (int x = 0; x < pixels; ++x) {
        uint32_t pixel;
        memcpy(&pixel, row + x, sizeof pixel);
        // The two parts are joined with OR, so `to` must be 0 wherever `kept` has bits. Both
        // callers see to that: one passes a colour with alpha 0, the other an all-zero colour.
        pixel = tvkSquaredDistance(pixel, key) < limit ? replacement | (pixel & kept) : pixel;
        memcpy(row + x, &pixel, sizeof pixel);
    }
}

short replace(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3], int tolerance)
{
    // The new colour need not be grey, so a grey picture needs a palette to hold it. It then goes
    // through the palette branch below.
    if (bitmap->Type == tvkTypeGrey)
        if (const short stop = giveColorMap(bitmap))
            return stop;
    if (bitmap->Type == tvkTypePalette)
        replaceEntries(*bitmap, from, to);
    // Palette pictures are finished here. Other types without RGB pixels are left as they are,
    // which does not count as an error.
    if (!(bitmap->Type & tvkRgbTypes))
        return tvkOk;

    return tvkTry([&] {
        const PixelMover reader(bitmap->Type, tvkTypeRgba), writer(tvkTypeRgba, bitmap->Type);
        std::vector<Colour> colours(size_t(bitmap->Width));
        uint8_t* const bytes = &colours[0].red;
        for (int y = 0; y < bitmap->Height; ++y) {
            reader.move(tvkRow(bitmap, y), bytes, bitmap->Width);
            // The alpha read with each pixel is kept and written back with the new colour.
            replaceNear(colours.data(), bitmap->Width, from, tolerance, alphaByte, {to[0], to[1], to[2], 0});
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

short tvkHideColor(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[3], int tolerance)
{
    OwnedBitmap result;
    if (const short stop = tvkConvert(from, &result, tvkToRgba, tvkDitherNone))
        return stop;
    // The inverse mask keeps the colour of a matching pixel and clears only its alpha.
    for (int y = 0; y < result.Height; ++y)
        replaceNear(reinterpret_cast<Colour*>(tvkRow(&result, y)), result.Width, colour, tolerance,
                    ~alphaByte, {});
    return result.handOver(from, to);
}
