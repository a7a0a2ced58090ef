// Programs that put a header of their own before a picture of a common format.
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats-special/shared/embedded.h"
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/bmp/bmp.h"

namespace {

short LoadCar(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t offset = ByteReader(stream, 6).at(2).le32();
    return readEmbedded(stream, context, Codec::Png, offset, "NeoBook Cartoon");
}

short LoadSif(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    // There are two kinds of file: a plain JPEG picture, known by its first four bytes, and one
    // with a header of ten bytes that starts with the letters SIF.
    if (head.accept("\xFF\xD8\xFF\xE0"))
        return readEmbedded(stream, context, Codec::Jpeg, 0, "SIF");
    return head.accept("SIF") ? readEmbedded(stream, context, Codec::Jpeg, 10, "SIF")
                              : short(tvkNotRecognised);
}

// Kinds 1 and 2 hold a JPEG picture, the others a palette and rows in one zlib stream.
short LoadFi(_tvk_iostream_* stream, _ld_fileio* context)
{
    const char name[] = "Flash Image";
    ByteReader head(stream, 20);
    const int width = head.at(4).be16(), height = head.be16(), kind = head.be16();
    if (kind == 1 || kind == 2)
        return readEmbedded(stream, context, Codec::Jpeg, 598, name);
    const size_t colours = head.at(14).be16();
    Raster raster(name, width, height, 8);
    // Rows are padded to four bytes in the file, so a width of 10 takes 12. This must be set
    // before reading, since the unpacked size depends on it.
    raster.padRowsTo(4);
    return readWholePicture(stream, context, raster, 20, [&](ByteReader& in, ByteSink& picture) {
        // The palette and the rows are unpacked together, as the zlib stream has no break between
        // them. For 256 colours the rows start at byte 768 of the block. The count has 16 bits, so
        // the palette takes at most 196605 bytes.
        const size_t paletteBytes = 3 * colours, size = paletteBytes + picture.size();
        const PixelBlock block(tvkPixelsAllock(int64_t(size)));
        if (!block)
            throw std::bad_alloc();
        ByteSink unpacked(block.get(), size);
        const bool whole = unpacked.inflate(in);
        // Without a complete palette nothing can be shown. The test also keeps the subtraction
        // below from wrapping around.
        if (unpacked.used() < paletteBytes)
            return false;
        raster.setPalette(block.get(), colours);
        // Rows unpacked before a stream broke off are still handed over; the result then tells
        // that the picture is not whole.
        picture.put(block.get() + paletteBytes, unpacked.used() - paletteBytes);
        return whole;
    });
}

// Reads the first of an array of bitmaps. Their offsets are relative to the start of the file.
short LoadBga(_tvk_iostream_* stream, _ld_fileio* context)
{
    // A nonzero offset of a next bitmap means that the array goes on. The reader takes the 14
    // bytes of the array header, so the first bitmap follows directly.
    const bool hasNext = ByteReader(stream, 14).at(6).le32() != 0;
    if (hasNext)
        context->PictureFlags |= tvkPictureHoldsMore;
    // Has to come before the bitmap loader, which does the decoding.
    tvkRefuseBombs(context);
    return LoadBmpData(stream, context, "OS/2 Graphics", 0);
}

}  // namespace

// Formats whose picture starts at a fixed offset need no loader of their own. The sif row has no
// signature because its loader accepts two different beginnings.
extern const FormatRows wrappedCodecFormats = {
    formatRow("car", "NeoBook Cartoon", "car").signature("SN").reads(LoadCar).byContent(),
    formatRow("esmp", "ESM Software Pix", "pix")
        .signature("ESM Software PIX file")
        .reads(embeddedAt(Codec::Jpeg, 21, "ESM Software PIX"))
        .byContent(),
    formatRow("til", "Buttonz & Tilez texture", "til")
        .signature("QDB\0")
        .reads(embeddedAt(Codec::Jpeg, 8, "Buttonz & Tilez texture"))
        .byContent(),
    formatRow("pxa", "Pixia", "pxa")
        .signature("Pixia")
        .reads(embeddedAt(Codec::Jpeg, 45800, "Pixia"))
        .marks(tvkPicturePreview)
        .byContent(),
    formatRow("lvp", "LView Pro", "lvp")
        .signature("LView Pro Image File", 4)
        .reads(embeddedAt(Codec::Jpeg, 101, "LView Pro Image"))
        .byContent(),
    formatRow("sif", "SIF MICHEL-Soft", "sif").reads(LoadSif).byContent(),
    formatRow("fi", "Flash Image", "fi").signature("\x09\x43\x22\x13").reads(LoadFi).byContent(),
    formatRow("bga", "Os/2 Warp", "bga").signature("BA\x28\0\0\0").reads(LoadBga).byContent(),
    formatRow("bms", "Playback Bitmap Sequence", "bms")
        .signature("BMSWinPlay")
        .reads(embeddedAt(Codec::Bmp, 16, "Playback Bitmap Sequence"))
        .byContent(),
    formatRow("cart", "Crayola", "art").signature("II\3\1").reads(embeddedAt(Codec::Tiff, 60, "Crayola ART")),
};
