// Simple raster formats of games and their tools.
#include "libtvk/formats-special/games/inflated.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Pixels are stored with the high byte first and are written in the machine's own order: the bytes
// 12 34 become the number 0x1234. The row must have room for all stored bytes.
void swapWords(ByteReader& stored, uint8_t* row)
{
    for (; stored.left() > 0; row += 2) {
        const uint16_t pixel = stored.be16();
        memcpy(row, &pixel, 2);
    }
}

short LoadBrender(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 32);
    // Where the rows start if the file opens with the second signature; the first one adds the
    // length of its record to 40. Either way the reader ends up at the type byte, at 24 or at 8.
    int64_t offset = 38;
    if (head.accept("\0\0\0\x12\0\0\0\x08\0\0\0\2\0\0\0\2"))
        offset = int64_t(40) + head.at(20).be32();  // the record holds a name
    else if (!head.accept("\0\0\0\x3D\0\0\0\x15"))
        return tvkNotRecognised;
    const int type = head.u8(), rowBytes = head.be16(), width = head.be16(), height = head.be16();
    Raster raster("Brender", width, height, 16, 1, type == 4 ? Flag555 : type == 5 ? Flag5515 : Flag4444Low);
    const StoredRows rows(offset, 0, swapWords);
    // The format is registered without a signature, so the fields must agree with each other and
    // with the file size before it is accepted.
    if (!raster.sidesWithin(32000) || rowBytes != 2 * width || !holdsRows(stream, raster, rows))
        return tvkNotRecognised;
    // Up to this many bytes after the rows are not taken for another picture.
    const int64_t longestEnd = 1024;
    if (stream->Size > offset + raster.storedBytes() + longestEnd)  // further pixel maps
        context->PictureFlags |= tvkPictureHoldsMore;
    return readStoredRows(stream, context, raster, rows);
}

short LoadMtx(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 20);
    // Held in 64 bits so that 8 * bytes cannot wrap around to a plausible depth.
    const int64_t width = head.at(4).le32(), height = head.le32(), bytes = head.le32();
    Raster raster("Maw-Ware Textures", width, height, 8 * bytes);
    return readStoredRows(stream, context, raster, 20);
}

short LoadXyz(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int paletteBytes = 768;
    ByteReader head(stream, 8);
    const int width = head.at(4).le16(), height = head.le16();
    Raster raster("RM2k XYZ Graphics Format", width, height, 8);
    // The size is in the plain header, so nothing needs to be inflated when no bitmap is wanted.
    if (!context->Bitmap)
        return raster.begin(stream, context);
    // Palette and pixels are packed as one stream, so the declared size is their sum and the rows
    // start at 768 within it.
    return readInflated(stream, context, 8, paletteBytes + raster.storedBytes(),
                        [&](_tvk_iostream_* file, _ld_fileio*) {
                            ByteReader palette(file, paletteBytes);
                            raster.readPalette(palette, 256);
                            return readStoredRows(file, context, raster, paletteBytes);
                        });
}

// A Windows bitmap with another signature, sometimes without row padding.
short LoadJig(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int offset = 54;
    ByteReader head(stream, offset);
    const int width = head.at(18).le16(), height = head.at(22).le16(), bits = head.at(28).le16();
    if (bits != 8 && bits != 24 && bits != 32)
        return tvkNotRecognised;
    Raster raster("JIGSAW", width, height, bits, 1,
                  bits == 32 ? FlagBgra | FlagAlphaIfUsed : uint32_t(FlagBgr));
    raster.Origin = OriginBottom;
    // Padding is assumed if the file is long enough for it. A row of 5 pixels at 24 bits takes 16
    // bytes padded and 15 without; a file too short for the former is read as the latter.
    const StoredRows padded(offset, tvkPaddedBytes(width, bits, 4));
    return readStoredRows(stream, context, raster, holdsRows(stream, raster, padded) ? padded : offset);
}

}  // namespace

extern const FormatRows gameRasterFormats = {
    formatRow("bdr", "Brender", "pix").reads(LoadBrender),
    formatRow("mtx", "Maw-Ware Textures", "mtx").signature("\x69\0\0\0").weak().reads(LoadMtx),
    formatRow("xyz", "Rm2K XYZ", "xyz").signature("XYZ1").reads(LoadXyz).byContent(),
    formatRow("jig", "Jigsaw", "jig").signature("JG").weak().reads(LoadJig),
};
