// Paint programs and ray tracers that write a short header, perhaps a palette, and the rows.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

// The palette size follows from the storage byte at 9, so the pixel rows begin wherever reading
// the palette ends: at 778 with 256 colours, at 58 with 16. That is why the offset is taken from
// the reader's position and not from a constant.
short LoadRix(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int bytes = 0, bitPlanes = 4;
    ByteReader head(stream, 10 + 768);
    const int width = head.at(4).le16(), height = head.le16(), storage = head.at(9).u8();
    Raster raster("ColoRIX", width, height, storage == bytes ? 8 : 1, storage == bytes ? 1 : 4);
    raster.readPalette(head, storage == bytes ? 256 : 16, PaletteRgb, 6);
    // A storage byte other than 0 or 4 has by now been treated as four planes; this test throws
    // that raster away before any row is read.
    if (head.cut() || !raster.sidesWithin(16000) || (storage != bytes && storage != bitPlanes))
        return tvkNotRecognised;
    return readStoredRows(stream, context, raster, int64_t(head.position()));
}

short LoadBob(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4 + 768);
    const int width = head.le16(), height = head.le16();
    Raster raster("Bob", width, height, 8);
    raster.readPalette(head, 256);
    return raster.sidesWithin(15999) ? readRowsToEnd(stream, context, raster, head) : short(tvkNotRecognised);
}

short LoadQdv(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 5 + 768);
    const int width = head.be16(), height = head.be16();
    Raster raster("Qdv", width, height, 8);
    // Byte 4 lies between the size and the palette and is matched as the signature in the table
    // below, hence the jump to 5.
    raster.readPalette(head.at(5), 256);
    return raster.sidesWithin(32000) ? readRowsToEnd(stream, context, raster, head) : short(tvkNotRecognised);
}

short LoadPuzzle(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 9 + 768);
    const uint32_t width = head.be32(), height = head.be32(), colours = head.u8();
    Raster raster("Puzzle", width, height, 8);
    // The count is one byte and cannot hold 256, so 0 stands for a full palette.
    raster.readPalette(head, colours ? colours : 256);
    return readRowsToEnd(stream, context, raster, head);
}

short LoadImagelab(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 10);
    const int width = head.at(6).be16(), height = head.be16();
    Raster raster("ImageLab", width, height, 8);
    return raster.sidesWithin(15999) ? readStoredRows(stream, context, raster, 10) : short(tvkNotRecognised);
}

short LoadPfsArt(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    const int width = head.at(2).le16(), height = head.at(6).le16();
    Raster raster("Pfs First Publisher", width, height, 1);
    // The header does not say whether rows are padded, only the file size does. For 17 x 10 pixels
    // a row takes 3 bytes: a file of 8 + 30 bytes is unpadded, and any other size is read with
    // rows of 4 bytes. The test has to come before padRowsTo, as it needs the unpadded size.
    if (stream->Size != 8 + raster.storedBytes())
        raster.padRowsTo(2);
    return readRowsToEnd(stream, context, raster, head);
}

short LoadLumenaCEL(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    // 64-bit numbers, because 2 * width * height can reach about 8.6 thousand million with two
    // 16-bit sides.
    const int64_t width = head.le16(), height = head.le16();
    // The depth is not stored. A picture of 100 x 50 in a file of 10004 bytes has 16 bits a pixel;
    // with any other size it is taken as 32.
    Raster raster("Lumena CEL", width, height, stream->Size == 4 + 2 * width * height ? 16 : 32, 1,
                  FlagAlphaIfUsed);
    raster.Origin = OriginBottom;
    return readRowsToEnd(stream, context, raster, head);
}

// A square height field of numbers from 0 to 1.
short LoadHF(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t side = ByteReader(stream, 4).le32();
    Raster raster("HF", side, side, 8);
    // The raster has one byte for each pixel but the file has a four-byte float, hence four times
    // the stored size after the four bytes of the side.
    if (stream->Size != 4 + 4 * raster.storedBytes())
        return tvkNotRecognised;
    raster.setFileDepth(32);
    std::vector<double> heights(size_t(raster.Width));
    const auto toLevels = [&](ByteReader& stored, uint8_t* row) {
        SampleFormat{SampleType::Float, Endian::Little}.read(stored, heights);
        // Heights are clamped to 0..1 before scaling, since converting an out-of-range float to a
        // byte is undefined. 0.5 gives 127 and 1.5 gives 255; a NaN fails the comparison and
        // becomes 0.
        for (const double height : heights)
            *row++ = height > 0 ? uint8_t(float(std::min(height, 1.0)) * 255) : 0;
    };
    // The rows start at 4 and take four bytes a pixel in the file; toLevels turns each into the
    // single byte that the raster holds. It reuses the one heights buffer for all rows.
    return readStoredRows(stream, context, raster, {4, 4 * raster.Width, toLevels});
}

short LoadAlphaBmp(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Fixed fields up to 80, two bytes for the colour count, and at most 65536 colours of three
    // bytes.
    ByteReader head(stream, 82 + 3 * 65536);
    const int width = head.at(10).le16(), height = head.le16(), bits = head.le16();
    const bool hasPalette = head.le16(), packed = head.le16();
    Raster raster("Alpha Microsystems BMP", width, height, bits);
    head.skip(60);
    // The file stores the index of the last colour, so 255 means 256 colours. The count is read
    // only if there is a palette: without one the rows start at 80, not 82.
    if (hasPalette)
        raster.readPalette(head, head.le16() + 1u);
    if (head.cut())
        return tvkNotRecognised;
    if (!packed)
        return readStoredRows(stream, context, raster, int64_t(head.position()));
    raster.Compression = CompressionRle;
    return readCodedRows(stream, context, raster, int64_t(head.position()),
                         [](ByteReader& in, ByteSink& row) {
                             in.skip(2);  // the row's length
                             decodePackBits(in, row);
                         });
}

short LoadHsi(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 32 + 768);
    const int width = head.at(8).be16(), height = head.be16(), colours = head.be16();
    if (colours > 256)
        return tvkNotRecognised;
    // No colours means 24-bit pixels without a palette. Otherwise the depth comes from the number
    // of colours, while the file still spends a whole byte on each pixel.
    Raster raster("HSI Raw", width, height, colours ? GetBitsPerColors(colours) : 24, 1, FlagBytePerPixel);
    raster.Xdpi = head.be16();
    raster.Ydpi = head.be16();
    // The field at 22 must be read before colours is tested. With the operands swapped, a picture
    // without colours would leave the reader two bytes short, and the skip below would no longer
    // end at 32, where the palette or the rows begin.
    const bool packed = head.at(20).be16(), hasSecondRows = head.be16() && colours;
    head.skip(8);
    if (colours)
        raster.readPalette(head, size_t(colours));
    if (head.cut())
        return tvkNotRecognised;
    const int64_t offset = int64_t(head.position());
    if (packed)
        return readCodedRows(stream, context, raster, offset, decodePackBits);
    if (hasSecondRows)
        context->PictureFlags |= tvkPictureHoldsMore;
    // Second rows alternate with the picture's own, so doubling the row step passes over them. The
    // flag set above records that the file has data this picture does not show.
    return readStoredRows(stream, context, raster, {offset, (hasSecondRows ? 2 : 1) * raster.BytesPerPlane});
}

}  // namespace

// Entries without a signature, or with one of only a byte or two, also ask for exactSize(), since
// so little else tells their files from others.
extern const FormatRows plainRasterFormats = {
    formatRow("rix", "ColoRIX", "rix,sci,scx,sc?").signature("RIX3").reads(LoadRix).byContent(),
    formatRow("bob", "Bob Raytracer", "bob").exactSize().reads(LoadBob).byContent(),
    formatRow("qdv", "Qdv (Random Dot Software)", "qdv")
        .signature("\xFF", 4)
        .exactSize()
        .reads(LoadQdv)
        .byContent(),
    formatRow("pzl", "Puzzle", "pzl").exactSize().reads(LoadPuzzle),
    formatRow("ilab", "ImageLab", "b&w,b_w").signature("B&W256").reads(LoadImagelab).byContent(),
    formatRow("pfs", "Pfs Art Publisher", "art").signature("\0\0").exactSize().reads(LoadPfsArt),
    formatRow("lcel", "Lumena CEL", "cel").exactSize().reads(LoadLumenaCEL),
    formatRow("hf", "HF", "hf").exactSize().reads(LoadHF),
    formatRow("abmp", "Alpha Microsystems BMP", "bmp")
        .signature("\xFF\xFF\0\1\x64\0\0\0\3\0")
        .reads(LoadAlphaBmp)
        .byContent(),
    formatRow("hsi", "HSI Raw", "raw").signature("mhwanh").reads(LoadHsi).byContent(),
};
