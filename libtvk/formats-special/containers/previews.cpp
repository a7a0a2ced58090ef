// Previews and pictures that applications store in a layout of their own.
#include <algorithm>

#include "libtvk/formats-special/containers/documentrow.h"
#include "libtvk/formats-special/shared/embedded.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Each entry is blue, green, red and a padding byte.
void readPaddedPalette(ByteReader& in, size_t count, Raster& raster)
{
    // Read low byte first, the bytes 10 20 30 FF give 0xFF302010, and the mask leaves 0x302010. A
    // count over 256 is cut down to the size of the array, while the caller's own count still
    // decides where the rows begin.
    uint32_t colours[256];
    count = std::min(count, std::size(colours));
    for (size_t i = 0; i < count; ++i)
        colours[i] = in.le32() & 0xFFFFFF;
    raster.setColours(colours, count);
}

// ---- Corel's RIFF files ----

// A Windows bitmap without its file header, in a chunk that ends at `end`.
short readChunkBitmap(_tvk_iostream_* stream, _ld_fileio* context, int64_t offset, int64_t end,
                      const char* description)
{
    const uint32_t headerSize = 40;
    seekTo(stream, offset);
    ByteReader head(stream, headerSize + 1024);
    const uint32_t size = head.le32(), width = head.le32(), height = head.le32();
    const int planes = head.le16(), bits = head.le16();
    const uint32_t flags = bits == 24 ? uint32_t(FlagBgr) : bits == 32 ? FlagBgra | FlagAlphaIfUsed : 0;
    Raster raster(description, width, height, bits, 1, flags);
    raster.Origin = OriginBottom;
    if (size != headerSize || planes != 1 || !raster.sidesWithin(16000))
        return tvkNotRecognised;
    offset += headerSize;
    if (bits <= 8) {
        // A stated count of 0 stands for the full palette of the depth: with 4 bits that is 16
        // colours, so the rows start 64 bytes after the header. Another count is taken as it is.
        const uint32_t stated = head.at(32).le32(), colours = stated ? stated : 1u << bits;
        readPaddedPalette(head.at(headerSize), colours, raster);
        offset += 4 * int64_t(colours);
    }
    if (head.cut())
        return tvkReadError;
    raster.padRowsTo(4);
    // Rows padded to four bytes may need more than the chunk holds, in which case padding to two
    // is assumed. Ten rows of 5 pixels at 8 bits take 80 bytes the first way and 60 the second, so
    // 60 bytes left in the chunk select the second.
    if (raster.storedBytes() > end - offset)
        raster.padRowsTo(2);
    return readStoredRows(stream, context, raster, offset);
}

short readRiffPreview(_tvk_iostream_* stream, _ld_fileio* context, const char* description)
{
    const uint32_t bitmapKind = 8, fileHeaderSize = 14;
    // The first chunk follows the 12 bytes of the RIFF head. A chunk of length 0 still moves the
    // walk on by its 8-byte head, so the loop ends at the latest where fewer than 16 bytes are
    // left.
    for (int64_t chunk = 12;;) {
        seekTo(stream, chunk);
        ByteReader head(stream, 20);
        const uint32_t type = head.be32(), length = head.le32();
        const int64_t data = chunk + 8;
        if (head.left() < 8)
            return tvkReadError;
        // The first DISP chunk settles the result: if it holds another kind than a bitmap, no
        // later chunk is tried.
        if (type == be32Of("DISP"))
            return head.le32() == bitmapKind
                       ? readChunkBitmap(stream, context, data + 4, data + length, description)
                       : short(tvkNotRecognised);
        // The eight bytes are the list type page and the name of its first inner chunk, id. That
        // chunk's length follows and is rounded up to even, so a length of 7 puts the next inner
        // chunk at data + 20. If that one is not imhd, the walk goes on with the next outer chunk.
        if (head.accept("pageid  ")) {
            const uint32_t skipped = head.le32();
            const int64_t inner = data + 12 + skipped + skipped % 2;
            seekTo(stream, inner);
            ByteReader innerHead(stream, 8);
            if (innerHead.accept("imhd"))
                return readChunkBitmap(stream, context, inner + 8 + fileHeaderSize,
                                       inner + 8 + innerHead.le32(), description);
        }
        chunk = data + length + length % 2;
    }
}

short LoadCdr(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (!ByteReader(stream, 12).at(8).accept("CDR"))
        return tvkNotRecognised;
    return readRiffPreview(stream, context, "Corel Draw bitmap");
}

short LoadCmx(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 12);
    if (!head.at(8).accept("CMX") && !head.accept("CDR"))
        return tvkNotRecognised;
    return readRiffPreview(stream, context, "Corel Metafile Exchange");
}

// ---- Previews of a fixed size ----

// The rows follow the palette.
short readSquarePreview(_tvk_iostream_* stream, _ld_fileio* context, Raster raster, int64_t paletteAt)
{
    // The depth fixes the palette's length: 256 entries or 1024 bytes for LoadBmf, 16 entries or
    // 64 bytes for LoadZbr. Their rows therefore start at 109 + 1024 = 1133 and 104 + 64 = 168.
    const size_t colours = size_t(1) << raster.BitsPerPlane;
    seekTo(stream, paletteAt);
    ByteReader palette(stream, 4 * colours);
    readPaddedPalette(palette, colours, raster);
    raster.Origin = OriginBottom;
    raster.padRowsTo(4);
    return readStoredRows(stream, context, raster, paletteAt + int64_t(4 * colours));
}

short LoadBmf(_tvk_iostream_* stream, _ld_fileio* context)
{
    return readSquarePreview(stream, context, {"Corel Flow", 96, 96, 8}, 109);
}

short LoadZbr(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int lastVersion = 4, commentSize = 100;
    if (ByteReader(stream, 4).at(2).le16() > lastVersion)
        return tvkNotRecognised;
    // The reader above took four bytes, which leaves the stream at the start of the comment.
    AddCommentFromStream(stream, context, commentSize);
    return readSquarePreview(stream, context, {"Zebra Metafile Preview", 100, 100, 4}, 4 + commentSize);
}

// ---- Plain rows ----

short LoadIimg(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int withoutPalette = 32;
    ByteReader head(stream, 31 + 768);
    const int width = head.at(18).be16(), height = head.be16(), planes = head.be16() / 8, kind = head.be16();
    Raster raster("Interleaf", width, height, 8, planes);
    // Without a palette the rows start here. With one, the reader has moved behind it, so its
    // position serves as the rows' offset in both cases.
    head.at(31);
    if (planes == 1 && kind != withoutPalette)
        raster.readPalette(head, 256, PaletteRgb | PaletteSeparate);
    if (head.cut())
        return tvkReadError;
    // The padding of all planes comes at the end of the row.
    return readStoredRows(stream, context, raster,
                          {int64_t(head.position()), int64_t(width + width % 2) * planes});
}

short LoadBlender(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int firstWithThumbnail = 25;
    ByteReader head(stream, 12);
    const size_t blockHeadSize = head.at(7).u8() == '_' ? 20 : 24;  // it contains a pointer of 4 or 8 bytes
    const bool bigEndian = head.u8() == 'V';
    int version = 0;
    for (int digit = 0; digit < 3; ++digit)
        version = 10 * version + head.u8() - '0';
    if (version < firstWithThumbnail)
        return tvkNotRecognised;
    // REND blocks are stepped over, and the first other block has to be the thumbnail.
    for (int64_t offset = 12;;) {
        seekTo(stream, offset);
        ByteReader block(stream, blockHeadSize + 8);
        const auto number = [&](size_t at) -> int64_t {
            return bigEndian ? block.at(at).be32() : block.at(at).le32();
        };
        const int64_t length = number(4);
        offset += int64_t(blockHeadSize);
        if (block.at(0).accept("REND")) {
            offset += length;
            continue;
        }
        Raster raster("Blender", number(blockHeadSize), number(blockHeadSize + 4), 32);
        raster.Origin = OriginBottom;
        // The length shows whether the block is a thumbnail: 128 by 128 pixels of four bytes need
        // 65536 + 8 = 65544. The 8 bytes are the width and height before the rows.
        if (length != raster.storedBytes() + 8)
            return tvkNotRecognised;
        return readStoredRows(stream, context, raster, offset + 8);
    }
}

short LoadTnl(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int offset = 168;
    ByteReader head(stream, 24);
    // The byte after the signature tells two forms apart: with a 5 there is a JPEG at byte 168,
    // otherwise plain 8-bit rows start there.
    if (head.at(7).u8() == '5')
        return readEmbedded(stream, context, Codec::Jpeg, offset, "Thumbnail");
    const uint32_t width = head.at(16).le32(), height = head.le32();
    Raster raster("Thumbnail", width, height, 8);
    return readStoredRows(stream, context, raster, offset);
}

// A small thumbnail, then the flattened picture with its name; the layers follow.
short LoadPfi(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int64_t thumbnailAt = 294;
    ByteReader head(stream, thumbnailAt + 4);
    const uint32_t width = head.at(18).le32(), height = head.le32();
    const int64_t nameAt = thumbnailAt + head.at(thumbnailAt).le32() + 4;
    seekTo(stream, nameAt);
    // With a thumbnail of 1000 bytes, the name's length is at 294 + 1000 + 4 = 1298. A name of 10
    // bytes then puts the rows at 1298 + 4 + 10 + 46 = 1358.
    const int64_t offset = nameAt + 4 + tvkStreamReadLongLsbf(stream) + 46;
    Raster raster("Photo Filtre Studio", width, height, 24, 1, FlagBgr);
    return readStoredRows(stream, context, raster, offset);
}

}  // namespace

// The RIFF signature is shared by cdr, cpat and cmx, so their loaders check the form type at byte
// 8 as well.
extern const FormatRows documentPreviewFormats = {
    documentRow("cdr", "Corel Draw Bitmap (preview)", "cdr").signature("RIFF").reads(LoadCdr),
    documentRow("cpat", "Corel Draw Pattern (preview)", "pat").signature("RIFF").reads(LoadCdr),
    documentRow("cmx", "Corel Metafile Exchange (preview)", "cmx,ccx")
        .signature("RIFF")
        .reads(LoadCmx)
        .byContent(),
    documentRow("cbmf", "Corel Flow (preview)", "bmf").signature("@CorelBMF").reads(LoadBmf).byContent(),
    documentRow("zbr", "Zoner Zebra Metafile (preview)", "zbr")
        .signature("\x9A\2")
        .weak()
        .reads(LoadZbr)
        .byContent(),
    formatRow("iimg", "Interleaf", "iimg").signature("\x89OPS\0").reads(LoadIimg).byContent(),
    documentRow("blend", "Blender thumbnail", "blend").signature("BLENDE").reads(LoadBlender),
    formatRow("tnl", "Thumbnail", "tnl").signature("DISPTNL").reads(LoadTnl).byContent(),
    documentRow("pfi", "Photo Filtre Studio", "pfi")
        .signature("PhotoFiltre Image")
        .reads(LoadPfi)
        .byContent()
        .alwaysPresent(),
};
