/*
 * Feeds colours to a callback as packed RGBA words, whatever the channel order of the picture.
 * True colour and grey rows are unpacked into a buffer, changed and packed again; a palette is
 * changed entry by entry in its colour map.
 */
#include "libtvk/ops/frame/recolour.h"

#include <vector>

#include "libtvk/ops/frame/rows.h"

namespace {

void changePalette(TVK_BITMAP& picture, const RowChange& change)
{
    uint8_t* const map = picture.ColorMap;
    for (int i = 0; i < std::min<int>(picture.ColorUsed, 256); ++i) {
        // The alpha bits are 0 here, and only the three colour bytes are written back.
        uint32_t entry = uint32_t(map[i] | map[256 + i] << 8 | map[512 + i] << 16);
        change(&entry, 1);
        for (int channel = 0; channel < 3; ++channel)
            map[256 * channel + i] = uint8_t(entry >> 8 * channel);
    }
}

}  // namespace

void tvkEachRow(TVK_BITMAP& picture, const Area& area, const std::function<void(uint32_t*, int)>& change)
{
    const PixelMover reader(picture.Type, tvkTypeRgba), writer(tvkTypeRgba, picture.Type);
    std::vector<uint32_t> pixels(size_t(area.width));
    uint8_t* const bytes = reinterpret_cast<uint8_t*>(pixels.data());
    for (int y = area.y; y < area.y + area.height; ++y) {
        uint8_t* const row = tvkRow(&picture, y) + ptrdiff_t(area.x) * picture.BytePerPixel;
        reader.move(row, bytes, area.width);
        change(pixels.data(), tvkSeenRow(picture, y));
        // In a grey picture the blue byte is the one written back, as it is the last that
        // PixelMover assigns to byte 0.
        writer.move(bytes, row, area.width);
    }
}

short tvkRecolourRows(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels,
                      const RowChange& change)
{
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    return tvkChange(from, to, rect, pixels, [&](TVK_BITMAP& picture, const Area& area) {
        if (picture.Type == tvkTypePalette)
            changePalette(picture, change);
        else
            tvkEachRow(picture, area, [&](uint32_t* row, int) { change(row, area.width); });
    });
}

short tvkLeaveAsItIs(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    // AsStored avoids any conversion; the clipping in tvkChange still rejects a rectangle outside
    // the picture.
    return tvkChange(from, to, rect, Pixels::AsStored, [](TVK_BITMAP&, const Area&) {});
}
