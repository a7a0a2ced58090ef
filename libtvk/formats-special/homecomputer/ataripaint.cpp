// Paint, scanning and publishing programs of the Atari ST and Falcon whose pictures have any size.
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Each loader reads a short header, describes the picture as a Raster and hands over to a shared
// row reader. Plain rows are copied as they are, some formats rearrange the bytes of each stored
// row with a small function, and the run-length coded ones decode one code at a time into a
// RowFeeder. Several loaders also refuse sides above a limit before reading any rows. The table at
// the end ties the loaders to extensions and, where there is one, a signature.
short LoadImageSpeeder(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 512);
    const int height = head.at(20).be16(), width = head.at(24).be16();
    Raster raster("Image Speeder", width, height, 8);
    return raster.sidesWithin(16000) ? readRowsToEnd(stream, context, raster, head.at(512))
                                     : short(tvkNotRecognised);
}

short LoadCalamus(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerBytes = 42;
    ByteReader head(stream, headerBytes);
    const uint32_t width = head.at(20).be32(), height = head.be32(), bits = head.at(32).u8();
    Raster raster("Calamus", width, height, bits);
    raster.invert();
    if (head.at(headerBytes).cut() || !raster.sidesWithin(15999))
        return tvkNotRecognised;
    // Only one-bit pictures are coded. Deeper ones are plain, and their rows are set to exactly
    // width bytes, whatever length the Raster had worked out.
    if (bits > 1) {
        raster.BytesPerPlane = raster.Width;
        return readStoredRows(stream, context, raster, headerBytes);
    }
    return readCodes(stream, context, raster, headerBytes, [](ByteReader& in, RowFeeder& rows) {
        // Codes from 0x80 repeat the next byte code - 127 times, so 0x80 gives 1 and 0xFF gives
        // 128. Lower codes announce code + 1 bytes to copy, from 1 to 128.
        const size_t code = in.u8();
        if (code & 0x80)
            rows.fill(in.u8(), code - 127);
        else
            rows.put(in, code + 1);
    });
}

short LoadAurora(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    const int width = head.at(4).le16(), height = head.le16();
    Raster raster("Aurora", width, height, 32, 1, FlagAlphaIfUsed);
    raster.Origin = OriginBottom;
    // After the two sizes the reader stands at byte 8, which is where the rows begin.
    return raster.sidesWithin(32000) ? readRowsToEnd(stream, context, raster, head) : short(tvkNotRecognised);
}

short LoadArtisan(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 20);
    const uint32_t width = head.at(12).be32(), height = head.be32();
    // The picture has four separate planes of 8 bits instead of pixels of 32 bits. Its rows start
    // at byte 20, right after the height.
    Raster raster("Artisan", width, height, 8, 4, FlagSeparatePlanes | FlagAlphaIfUsed);
    return raster.sidesWithin(32000) ? readRowsToEnd(stream, context, raster, head) : short(tvkNotRecognised);
}

short LoadEsm(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The signature ends with this length too: 0x032C is 812. The palette at 36 takes 3 * 256
    // bytes and ends at 804, within the header.
    const int headerBytes = 812;
    ByteReader head(stream, headerBytes);
    const int width = head.at(6).be16(), height = head.be16(), bits = head.be16();
    Raster raster("Enhance simplex", width, height, bits);
    // One-bit pictures leave the palette unread and are inverted instead.
    if (bits == 1)
        raster.invert();
    else
        raster.readPalette(head.at(36), 256, PaletteRgb | PaletteSeparate);
    return readStoredRows(stream, context, raster, headerBytes);
}

// The depth field is unreliable; the depth follows from the kind.
short LoadInshape(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Bits = 0, Grey = 1, Rgb = 4, PaddedRgb = 5 };
    ByteReader head(stream, 16);
    const int kind = head.at(8).be16(), width = head.at(12).be16(), height = head.be16();
    // Kinds 2 and 3 are refused, as is anything above 5.
    if (kind != Bits && kind != Grey && kind != Rgb && kind != PaddedRgb)
        return tvkNotRecognised;
    Raster raster("Inshape", width, height, kind == Bits ? 1 : kind == Grey ? 8 : 24);
    if (kind == Bits || kind == Grey)
        raster.invert();
    if (kind != PaddedRgb)
        return readStoredRows(stream, context, raster, 16);
    // Each pixel has four bytes, of which the first is dropped. The reader holds a single row, so
    // at width 10 the loop ends after 40 bytes and has written 30.
    const auto dropPadding = [](ByteReader& stored, uint8_t* row) {
        for (; stored.left() > 0; row += 3) {
            stored.skip(1);
            stored.copy(row, 3);
        }
    };
    return readStoredRows(stream, context, raster, {16, 4 * width, dropPadding});
}

// Width and height are stored minus one; a negative width marks a compressed picture.
short LoadBld(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    // The cast makes the sign visible: 0xFEC1 is -319, a compressed picture 320 pixels wide, while
    // 319 is a plain one of the same width.
    const int lastColumn = int16_t(head.be16()), lastRow = head.be16();
    Raster raster("MegaPaint", std::abs(lastColumn) + 1, lastRow + 1, 1);
    raster.invert();
    if (head.cut() || !raster.sidesWithin(15001))
        return tvkNotRecognised;
    if (lastColumn >= 0)
        return readRowsToEnd(stream, context, raster, head);
    return readCodes(stream, context, raster, 4, [](ByteReader& in, RowFeeder& rows) {
        const uint8_t value = in.u8();
        // Only 0 and 0xFF are followed by a count, stored minus one: 00 09 gives ten zero bytes.
        // Any other byte stands for itself once.
        rows.fill(value, value == 0 || value == 0xFF ? in.u8() + 1u : 1);
    });
}

short LoadTrup(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    const int width = head.at(4).be16(), height = head.be16();
    Raster raster("Egg Paint", width, height, 16, 1, Flag565);
    // Pixels are stored with the high byte first, while the row takes the low byte first.
    const auto swapBytes = [](ByteReader& stored, uint8_t* row) {
        for (; stored.left() > 0; row += 2) {
            row[1] = stored.u8();
            row[0] = stored.u8();
        }
    };
    return readStoredRows(stream, context, raster, {8, 0, swapBytes});
}

// Two bytes follow the rows.
short LoadPcp(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    const int width = head.be16() + 1, height = head.be16() + 1;
    Raster raster("Atari Grafik", width, height, 1);
    // There is no signature, so the size has to match exactly. The two sizes take 4 bytes, the
    // rows start at 6 and 2 bytes follow them, 8 in all: a picture of 640 x 400 has 32008 bytes.
    return stream->Size == raster.storedBytes() + 8 ? readStoredRows(stream, context, raster, 6)
                                                    : short(tvkNotRecognised);
}

short LoadFontasy(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Here the sizes have the low byte first, and the rows start right after them at byte 4.
    ByteReader head(stream, 4);
    const int width = head.le16(), height = head.le16();
    Raster raster("Fontasy Grafik", width, height, 1);
    return readRowsToEnd(stream, context, raster, head);
}

}  // namespace

extern const FormatRows atariPaintFormats = {
    formatRow("ish", "Image Speeder", "ish").exactSize().reads(LoadImageSpeeder).byContent(),
    formatRow("crg", "Calamus", "cpi,crg").signature("CALAMUSCRG").reads(LoadCalamus).byContent(),
    formatRow("aurora", "Aurora", "sim").signature("\0\0\0\0").exactSize().reads(LoadAurora).byContent(),
    formatRow("art", "Artisan", "art").signature("\xDE\xB8\x8B\xED").reads(LoadArtisan).byContent(),
    formatRow("esm", "Enhance Simplex", "esm").signature("TMS\0\x03\x2C").reads(LoadEsm).byContent(),
    formatRow("iim", "Inshape", "iim").signature("IS_IMAGE").reads(LoadInshape).byContent(),
    formatRow("bld", "MegaPaint", "bld").weak().reads(LoadBld),
    formatRow("trup", "Egg Paint", "trp").signature("TRUP").reads(LoadTrup),
    formatRow("pcp", "Atari grafik", "pcp").exactSize().reads(LoadPcp),
    formatRow("bsg", "Fontasy Grafik", "bsg").exactSize().reads(LoadFontasy),
};
