// PC Paint and Pictor: separate planes, bottom row first, compressed in blocks that each have their own
// escape byte. The kind of palette depends on the graphics card that the picture was made on.
#include <algorithm>

#include "libtvk/formats-special/shared/pcpalette.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Type 5 is accepted as well and is read like Vga.
enum PaletteType { NoPalette, Cga, PcJunior, Ega, Vga, LastPaletteType = 5 };

// Two bits per channel: bits 0 to 2 are the more significant ones, bits 3 to 5 the less significant.
uint32_t egaColour(uint32_t bits)
{
    // The two bits add 170 and 85, so both together give 255. For example, 0x14 has bits 2 and 4
    // set and becomes red 170, green 85, blue 0.
    const auto level = [bits](int bit) { return 170 * (bits >> bit & 1) + 85 * (bits >> (bit + 3) & 1); };
    return level(2) << 16 | level(1) << 8 | level(0);
}

void setPalette(Raster& raster, int type, ByteReader& in)
{
    static const uint8_t cgaSets[6][3] = {{3, 5, 7},    {2, 4, 6},    {3, 4, 7},
                                          {11, 13, 15}, {10, 12, 14}, {11, 12, 15}};
    if (type == NoPalette || in.left() == 0)
        return;
    if (type >= Vga)
        return raster.readPalette(in, in.left() / 3, PaletteRgb, 6);
    if (type == Cga) {
        // The first byte selects the three foreground colours, and the remainder keeps it within
        // the table. The second is the background, read only if a pixel has more than one bit.
        const uint8_t* const set = cgaSets[in.u8() % 6];
        if (raster.BitsPerPlane * raster.NumberOfPlanes > 1)
            raster.setPalette(
                {pcPalette[in.u8() & 15], pcPalette[set[0]], pcPalette[set[1]], pcPalette[set[2]]});
        return;
    }
    uint32_t colours[16];
    // Both remaining types have one byte for each of 16 colours.
    for (uint32_t& colour : colours)
        colour = type == Ega ? egaColour(in.u8()) : pcPalette[in.u8() & 15];
    raster.setColours(colours, 16);
}

void decodeBlock(ByteReader& in, RowFeeder& rows)
{
    // The start is taken before the length is read, so the length includes the block's own header
    // of five bytes.
    const size_t start = in.position(), end = start + in.le16(), unpacked = in.le16();
    const uint8_t escape = in.u8();
    for (size_t done = 0; done < unpacked && in.position() < end && !in.cut() && !rows.done();) {
        uint8_t value = in.u8();
        size_t count = 1;
        if (value == escape) {
            count = in.u8();
            // A count of 0 means that a 16-bit count follows, before the value: escape, 0, 0x2C,
            // 0x01, value gives 300 bytes.
            count = count > 0 ? count : in.le16();
            value = in.u8();
        }
        rows.fill(value, in.cut() ? 0 : count);
        done += count;
    }
    // Goes to the declared end of the block even if the loop stopped early, but never backwards or
    // past the data.
    in.at(std::clamp(end, in.position(), in.size()));
}

short LoadPictor(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The low nibble is the number of bits per plane, the high one the number of planes less one:
    // 0x31 is four planes of 1 bit, 0x28 three of 8.
    static const uint8_t depths[] = {0x01, 0x02, 0x04, 0x08, 0x11, 0x28, 0x31};
    ByteReader head(stream, 17);
    const int width = head.at(2).le16(), height = head.le16(), depth = head.at(10).u8(),
              type = head.at(13).le16();
    const size_t paletteBytes = head.le16();
    Raster raster("PC Paint", width, height, depth & 15, (depth >> 4) + 1, FlagSeparatePlanes);
    if (head.cut() || !std::count(depths, std::end(depths), depth) || type > LastPaletteType ||
        !raster.sidesWithin(15999))
        return tvkNotRecognised;
    raster.Origin = OriginBottom;
    // The palette and then the block count follow the header directly. They must be read in this
    // order, because the position after them is taken as the start of the pixels.
    ByteReader palette(stream, paletteBytes), count(stream, 2);
    int blocksLeft = count.le16();
    if (count.cut())
        return tvkNotRecognised;
    setPalette(raster, type, palette);
    const int64_t offset = ftello(stream->File);
    // A count of 0 means that the rows are not compressed.
    if (blocksLeft == 0)
        return readStoredRows(stream, context, raster, offset);
    raster.Compression = CompressionRle;
    return readCodes(stream, context, raster, offset, [&](ByteReader& in, RowFeeder& rows) {
        // The count is kept between calls; once it is used up, further calls add nothing.
        if (blocksLeft-- > 0)
            decodeBlock(in, rows);
    });
}

}  // namespace

extern const FormatRows pictorFormats = {
    formatRow("pic", "PC Paint / Pictor Page", "pic,clp")
        .signature("\x34\x12")
        .weak()
        .reads(LoadPictor)
        .byContent(),
};
