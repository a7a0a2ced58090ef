// Small formats of the PC: icons of a terminal program, boot screens and slow-scan television.
#include <algorithm>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats-special/homecomputer/screenmemory.h"
#include "libtvk/formats-special/shared/pcpalette.h"

namespace {

// The first plane of a row is the most significant bit; the palette is reordered to compensate.
short LoadRipIcn(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Both sides are stored one less than they are, so a stored 639 gives a width of 640.
    ByteReader head(stream, 4);
    const int width = head.le16() + 1, height = head.le16() + 1;
    Raster raster("RIPTerm Image", width, height, 1, 4);
    uint32_t colours[16];
    // Reversing the eight bits of i and dropping the low four reverses its nibble: value 1 takes
    // entry 8 of the PC palette, and value 3 takes entry 12.
    for (int i = 0; i < 16; ++i)
        colours[i] = pcPalette[BitRevTable[i] >> 4];
    raster.setColours(colours, 16);
    return readStoredRows(stream, context, raster, 4);
}

const char awardName[] = "Award Bios Logo";

// The palette follows the rows.
short readAwardBitmap(_tvk_iostream_* stream, _ld_fileio* context, ByteReader& head)
{
    // The sides are 64 bits wide because width * height below can exceed an int: each may be up to
    // 65535.
    const int64_t width = head.le16(), height = head.le16();
    Raster raster(awardName, width, height, 1, 4);
    // Nothing in the header points to the palette, so its place follows from the size of the rows,
    // which start after the eight header bytes.
    seekTo(stream, 8 + raster.storedBytes());
    ByteReader tail(stream, 4 + 48);
    if (tail.accept("RGB ")) {
        raster.readPalette(tail, 16, PaletteBgr, 6);
    } else {
        // Without the tag there, the same tag is looked for where it would be if each pixel took a
        // whole byte.
        seekTo(stream, 8 + width * height);
        if (ByteReader(stream, 4).accept("RGB "))  // a picture of 256 colours
            return tvkNotRecognised;
    }
    return unlessCut(readStoredRows(stream, context, raster, 8), tail.cut());
}

// Text mode characters: their attributes, their bitmaps, then a small logo that is not shown.
short readAwardCells(_tvk_iostream_* stream, _ld_fileio* context, ByteReader& head)
{
    const int columns = head.u8(), rows = head.u8(), cells = columns * rows, lines = 14, logoBytes = 70;
    // One attribute byte and 14 bitmap bytes per cell, plus the logo: 22 x 6 cells give 15 * 132 +
    // 70 = 2050 bytes. The logo counts although it is not shown, so data that end before it are
    // refused.
    const size_t size = size_t((1 + lines) * cells + logoBytes);
    seekTo(stream, 2);
    ByteReader in(stream, size);
    const uint8_t* const attributes = in.take(size);
    if (!attributes)
        return tvkNotRecognised;
    Raster raster(awardName, 8 * columns, lines * rows, 4, 1, FlagBytePerPixel);
    raster.setColours(pcPalette, 16);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        for (int cell = y / lines * columns, end = cell + columns; cell < end; ++cell, row += 8)
            drawBits(row, attributes[cells + cell * lines + y % lines], attributes[cell] & 15,
                     attributes[cell] >> 4);
        return true;
    });
}

short LoadEpa(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    return head.accept("AWBM") ? readAwardBitmap(stream, context, head)
                               : readAwardCells(stream, context, head);
}

// Coded in nibbles: repeating the previous colour starts a run.
void decodeLssRow(ByteReader& in, ByteSink& row)
{
    LsbBitReader nibbles(in);
    // The previous colour is 0 at the start of each row, so a leading nibble of 0 already starts a
    // run.
    for (uint32_t last = 0; !row.full() && !nibbles.cut();) {
        const uint32_t colour = nibbles.get(4);
        // Nibbles 7, 7, 5 give one pixel of colour 7 and then five more. A count of 0 is followed
        // by eight bits that hold the count less 16.
        const uint32_t count = colour == last ? nibbles.get(4) : 1;
        row.fill(uint8_t(colour), count > 0 ? count : nibbles.get(8) + 16);
        last = colour;
    }
    // Each row starts on a whole byte: 5 nibbles are 20 bits and take up 3 bytes.
    in.skip(size_t(nibbles.position() + 7) / 8);
}

short LoadLss16(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8 + 48);
    const int width = head.at(4).le16(), height = head.le16();
    Raster raster("LSS16", width, height, 4, 1, FlagBytePerPixel);
    raster.readPalette(head, 16, PaletteRgb, 6);
    return readCodedRows(stream, context, raster, 8 + 48, decodeLssRow);
}

short LoadHrz(_tvk_iostream_* stream, _ld_fileio* context)
{
    Raster raster("Slow Scan Television", 256, 240, 24);
    if (stream->Size != raster.storedBytes())
        return tvkNotRecognised;
    const auto widen = [](ByteReader& stored, uint8_t* row) {
        // Samples run from 0 to 63, so 32 becomes 129. Without the limit, 64 would come to 259 and
        // wrap to 3 in a byte.
        while (stored.left() > 0)
            *row++ = uint8_t(std::min<int>(stored.u8(), 63) * 255 / 63);
    };
    return readStoredRows(stream, context, raster, {0, 0, widen});
}

}  // namespace

extern const FormatRows pcScreenFormats = {
    formatRow("ript", "RIPTerm Image", "icn").weak().reads(LoadRipIcn),
    formatRow("epa", "Award Bios Logo", "epa").weak().reads(LoadEpa),
    formatRow("lss", "LSS16", "lss,16").signature("\x3D\xF3\x13\x14").reads(LoadLss16),
    formatRow("hrz", "Slow Scan Television", "hrz").exactSize().reads(LoadHrz),
};
