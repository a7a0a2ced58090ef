// Window systems and image-processing packages of Unix workstations: a header, then mostly uncompressed rows.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Rounds 13 up to 16 for a unit of 8. A unit of 0, as a header may give for its tile size, means
// no padding and would otherwise be a division by zero.
int64_t roundedUp(int64_t value, int64_t unit)
{
    return unit > 0 ? (value + unit - 1) / unit * unit : value;
}

short LoadPm(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t byteSamples = 0x8001, wordPixels = 0x8004;
    ByteReader head(stream, 28);
    const bool bigEndian = head.accept("VIEW");
    if (!bigEndian && !head.accept("WEIV"))
        return tvkNotRecognised;
    // The signature, written forwards or backwards, tells the byte order of all the numbers after
    // it. The declarations below call this in the order of the header fields, so they must not be
    // rearranged.
    const auto number = [&] { return bigEndian ? head.be32() : head.le32(); };
    const uint32_t planes = number(), height = number(), width = number(), bands = number(), form = number();
    // Samples of one byte lie in separate planes. Pixels of four bytes are words in the byte order
    // of the file, so their colours are reversed in a little-endian one.
    const uint32_t order = form == byteSamples ? FlagSeparatePlanes : bigEndian ? 0u : FlagBgr;
    Raster raster("PM", width, height, form == wordPixels ? 32 : 8, planes, order | FlagAlphaIfUsed);
    if (head.cut() || !raster.sidesWithin(15999))
        return tvkNotRecognised;
    // Word pixels already contain all their channels and allow no further planes. The signature
    // has matched by now, so an unknown combination is declined with a message instead of being
    // left to other formats.
    const bool known = form == wordPixels ? planes < 2 : form == byteSamples && planes != 2 && planes <= 4;
    if (bands != 1 || !known)
        return tvkDecline(context, "PM : Unknown image type !");
    return readStoredRows(stream, context, raster, 28);
}

short LoadCmu(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 14);
    const uint32_t width = head.at(4).be32(), height = head.be32(), depth = head.be16();
    Raster raster("CMU Window Manager", width, height, 1);
    // The rows follow the header at once: 4 bytes of signature, 4 of width, 4 of height and 2 of
    // depth make 14.
    return depth == 1 && raster.sidesWithin(15999) ? readStoredRows(stream, context, raster, 14)
                                                   : short(tvkNotRecognised);
}

short LoadFbm(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 256);
    // The numbers are decimal text in fields of fixed width. Five fields of 8 bytes start at 8, so
    // the row size is at 48. It takes 12 bytes, and the 12 after it are skipped to reach the map
    // size at 72.
    const int width = readDecimalField(head.at(8), 8), height = readDecimalField(head, 8);
    const int planes = readDecimalField(head, 8), bits = readDecimalField(head, 8),
              storedBits = readDecimalField(head, 8);
    const int rowBytes = readDecimalField(head, 12), mapBytes = readDecimalField(head.at(72), 12);
    // Moving to 256 tests that the whole header is present. The map size is held to the file size
    // because it becomes the length of a reader and part of the row offset.
    if (head.at(256).cut() || mapBytes < 0 || mapBytes > stream->Size)
        return tvkNotRecognised;
    if (planes != 1 && planes != 3 && planes != 4)
        return tvkDecline(context, "FBM : Invalid number of planes !");
    if (bits < 1 || bits > 8)
        return tvkDecline(context, "FBM : Invalid number of bits !");
    if (storedBits != 1 && storedBits != 8)
        return tvkDecline(context, "FBM : Invalid number of physbits !");

    // The map holds three lists of equal length, so 768 bytes are 256 colours. With several planes
    // the map is skipped, though its bytes still count in the row offset.
    const int colours = planes == 1 ? mapBytes / 3 : 0;
    // Samples stored in single bits keep their depth. Colour samples stored in bytes become 8 bits
    // deep and are scaled below if they use fewer. A single plane of bytes takes its depth from
    // the number of colours, or from the header if it has no map.
    const int depth = storedBits == 1 ? bits : planes > 1 ? 8 : colours ? GetBitsPerColors(colours) : bits;
    Raster raster("Fuzzy Bitmap", width, height, depth, planes,
                  FlagSeparatePlanes | (storedBits == 8 ? FlagBytePerPixel : 0u));
    if (colours > 0) {
        ByteReader map(stream, size_t(mapBytes));
        raster.readPalette(map, size_t(colours), PaletteRgb | PaletteSeparate);
    }
    // A missing row size falls back to the width, and the step is never smaller than the bytes a
    // row of the raster needs.
    StoredRows rows(256 + int64_t(mapBytes), std::max(rowBytes > 0 ? rowBytes : width, raster.BytesPerPlane));
    // Spreads short samples over the full range. With 5 bits the highest is 31, so 31 becomes 255
    // and 16 becomes 131. Larger stored values are held to the highest first, as the result would
    // not fit a byte.
    if (planes > 1 && depth > bits)
        rows.change = [&, highest = (1 << bits) - 1](ByteReader& stored, uint8_t* row) {
            for (int x = 0; x < width; ++x)
                row[x] = uint8_t(std::min<int>(stored.u8(), highest) * 255 / highest);
        };
    return readStoredRows(stream, context, raster, rows);
}

void addXimTexts(_ld_fileio* context, ByteReader& head)
{
    // The reader must stand at 64, behind the number fields. The four texts take 48 + 32 + 16 + 96
    // bytes and so end at 256, where the palette starts. The caller has to make sure that the
    // header is complete, because the pointers from take() are used as they are.
    const struct {
        const char* key;  // null for the comment
        size_t size;
    } fields[] = {{"Author", 48}, {"Date", 32}, {"Program", 16}, {nullptr, 96}};
    for (const auto& field : fields) {
        const char* const text = reinterpret_cast<const char*>(head.take(field.size));
        // A text that fills its field has no final zero, so the search stops at the field size.
        const int length = int(strnlen(text, field.size));
        if (length > 0 && field.key)
            AddStringInfos(context, field.key, text, length);
        else if (length > 0)
            AddComment(context, text, length);
    }
}

short LoadXim(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerBytes = 1024;
    ByteReader head(stream, headerBytes);
    // The format row has no signature, so these two text numbers, 3 and 1024, identify the file.
    // The tests run from left to right and leave the reader at the width.
    if (head.size() < headerBytes || readDecimalField(head, 8) != 3 ||
        readDecimalField(head, 8) != headerBytes)
        return tvkNotRecognised;
    const int width = readDecimalField(head, 8), height = readDecimalField(head, 8),
              colours = readDecimalField(head, 8);
    const int channels = readDecimalField(head, 3), pictures = readDecimalField(head.at(48), 4),
              bits = readDecimalField(head, 4);
    const bool hasAlpha = readDecimalField(head, 4), packed = readDecimalField(head, 4);
    // Alpha is counted as a plane for colour pictures. A picture with one plane keeps none, and is
    // marked below as holding more than is shown.
    const int planes = channels == 3 || bits == 24 ? 3 + hasAlpha : 1;
    Raster raster("X image", width, height, bits == 1 ? 1 : 8, planes, FlagSeparatePlanes);
    if (!raster.sidesWithin(16000) || (channels != 1 && channels != 3) ||
        (bits != 0 && bits != 1 && bits != 8 && bits != 24))
        return tvkNotRecognised;
    raster.BytesPerPlane = width;
    // The texts go on from the reader's present position, so they must come before the palette,
    // which moves the reader to 256.
    if (context->Params.Flags & tvkLoadComments)
        addXimTexts(context, head);
    // The number of colours tells whether there is a palette, not how long it is: there is room
    // for 256 entries, from 256 up to the end of the header at 1024.
    if (colours > 0)
        raster.readPalette(head.at(256), 256);
    if (pictures > 1 || (hasAlpha && planes == 1))
        context->PictureFlags |= tvkPictureHoldsMore;
    if (!packed)
        return readStoredRows(stream, context, raster, headerBytes);
    raster.Compression = CompressionRle;
    return readCodedRows(stream, context, raster, headerBytes, [](ByteReader& in, ByteSink& row) {
        while (row.wants(in)) {
            // Each run is a count less one and a value, so a count byte of 0 stands for one pixel
            // and 255 for 256.
            const size_t count = in.u8() + 1u;
            row.fill(in.u8(), count);
        }
    });
}

// Tiles are stored left to right, always at full size. Separate planes have their own tiles.
short readFitTiles(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                   int64_t tileWidth, int64_t tileHeight)
{
    // Whole planes come as further stored rows, Height rows for each plane, and so count as one
    // plane in a row. The caller has ruled out empty tiles, an empty width and zero channels,
    // which are divisors here.
    const int64_t planesInRow = raster.Flags & FlagSeparatePlanes ? 1 : raster.NumberOfPlanes;
    const int64_t pixelBytes = tvkStoredRowBytes(raster) / planesInRow / raster.Width;
    const int64_t tileRowBytes = tileWidth * pixelBytes * planesInRow;
    const int64_t across = roundedUp(raster.Width, tileWidth) / tileWidth,
                  down = roundedUp(raster.Height, tileHeight) / tileHeight;
    ByteReader in = pixelData(stream, context, offset);
    return makeRows(stream, context, raster, [&](int storedRow, uint8_t* row) {
        // A band is one line of tiles, and each separate plane starts a new set of bands. With a
        // height of 100 and tiles 64 high there are 2 bands per plane, so stored row 170 is row 70
        // of the second plane and lies in band 1 * 2 + 1 = 3.
        const int64_t y = storedRow % raster.Height, band = storedRow / raster.Height * down + y / tileHeight;
        for (int64_t plane = 0; plane < planesInRow; ++plane)
            for (int64_t column = 0; column < across; ++column) {
                // Counts the tile rows stored before this one. In band 3, with two tiles across,
                // column 1 and picture row 70 give (3 * 2 + 1) * 64 + 6 = 454.
                const int64_t tileRow = (band * across + column) * tileHeight + y % tileHeight;
                // The last tile is stored at full size, but just its visible part is copied: 36
                // pixels of a tile 64 wide if the picture is 100 wide.
                const int64_t size = std::min(tileWidth, raster.Width - column * tileWidth) * pixelBytes;
                // Planes within a tile row are tileWidth bytes apart. This holds because such
                // pictures have samples of one byte.
                in.at(size_t(tileRow * tileRowBytes + plane * tileWidth)).copy(row, size_t(size));
                row += size;
            }
        return !in.cut();
    });
}

// Rows and planes are padded to whole tiles.
short LoadFit(_tvk_iostream_* stream, _ld_fileio* context)
{
    // These are values of three different header fields, so equal numbers don't clash: Bytes is a
    // type, the next two are layouts and the last three are colour models.
    enum { Bytes = 2, PlanesInRows = 2, WholePlanes = 4, Negative = 1, Bgr = 9, Abgr = 10 };
    static const int16_t origins[] = {0, OriginRight, OriginRight | OriginBottom, OriginBottom};
    ByteReader head(stream, 76);
    const bool isSecondKind = head.accept("IT02");
    if (!isSecondKind && !head.accept("IT01"))
        return tvkNotRecognised;
    const int64_t width = head.be32(), height = head.be32(), slices = head.be32(), channels = head.be32();
    const uint32_t type = head.be32(), layout = head.be32(), orientation = head.be32(), model = head.be32();
    const int64_t tileWidth = head.be32(), tileHeight = head.be32(),
                  offset = head.at(isSecondKind ? 72 : 52).be32();
    if (head.cut() || channels > 4 || tileWidth > 1 << 20 || tileHeight > 1 << 20)
        return tvkNotRecognised;
    if (type != Bytes)
        return tvkDecline(context, "FIT : Bad data type !");
    // The orientation less one is the index into origins, so the range must be tested before that
    // table is used.
    if (orientation < 1 || orientation > 4)
        return tvkDecline(context, "FIT : Bad orientation !");

    const bool hasPlanes = layout == PlanesInRows || layout == WholePlanes;
    const uint32_t flags =
        (layout == WholePlanes ? FlagSeparatePlanes : 0u) | (model == Bgr || model == Abgr ? FlagBgr : 0u);
    Raster raster("FIT", width, height, hasPlanes ? 8 : 8 * channels, hasPlanes ? channels : 1, flags);
    if (!hasPlanes && channels == 2) {  // grey and alpha; a depth of 16 would be taken as packed colour
        raster.BitsPerPlane = 8;
        raster.ComponentsPerPixel = 2;
    }
    raster.Origin = origins[orientation - 1];
    if (model == Negative)
        raster.invert();
    if (slices > 1)
        context->PictureFlags |= tvkPictureHoldsMore;
    // Tiles need their own reader if several stand side by side and are more than one row high.
    // Otherwise the rows already follow each other in the file, and the padding is all that has to
    // be skipped.
    if (tileWidth > 0 && tileWidth < raster.Width && tileHeight > 1 && channels > 0)
        return readFitTiles(stream, context, raster, offset, tileWidth, tileHeight);
    StoredRows rows(offset, roundedUp(raster.Width, tileWidth) * (layout == WholePlanes ? 1 : channels));
    // The next plane starts after the padding rows: with tiles 64 high, a plane of 100 rows takes
    // up 128.
    rows.planeStep = rows.rowStep * roundedUp(raster.Height, tileHeight);
    return readStoredRows(stream, context, raster, rows);
}

short LoadArf(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 32);
    const uint32_t height = head.at(8).be32(), width = head.be32(), type = head.be32(),
                   offset = head.at(24).be32();
    Raster raster("ARF", width, height, 8);
    if (head.cut() || !raster.sidesWithin(16000))
        return tvkNotRecognised;
    if (type > 2)
        return tvkDecline(context, "ARF: Image type not supported !");
    if (type == 0)
        return readStoredRows(stream, context, raster, offset);
    // Types 1 and 2 store 10 or 12 bits in big-endian words of 16 bits. They are scaled to a byte,
    // so that of 10 bits 1023 becomes 255 and 512 becomes 127. Values above the highest are cut to
    // it.
    const int bits = type == 1 ? 10 : 12, highest = (1 << bits) - 1;
    raster.setFileDepth(bits);
    const auto narrow = [&](ByteReader& stored, uint8_t* row) {
        // Runs until the stored row is used up, so the row step of 2 * width bytes is what yields
        // width pixels.
        while (stored.left() > 0)
            *row++ = uint8_t(std::min<int>(stored.be16(), highest) * 255 / highest);
    };
    return readStoredRows(stream, context, raster, {offset, 2 * width, narrow});
}

// Numbers are written as printable characters of six bits each. The first two letters give the row padding.
short LoadMgr(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    const bool hasDepth = head.accept("yz"), hasBytes = !hasDepth && head.accept("zy");
    const int unit = hasDepth ? 8 : hasBytes || head.accept("zz") ? 16 : head.accept("xz") ? 32 : 0;
    // A space stands for 0. The width letters \" and ( are 2 and 8, which gives 64 * 2 + 8 = 136.
    // The high digit comes first, so the order of the calls below matters.
    const auto digit = [&] { return head.u8() - ' '; };
    const int widthHigh = digit(), width = 64 * widthHigh + digit(), heightHigh = digit(),
              height = 64 * heightHigh + digit();
    const int depth = hasDepth ? digit() : hasBytes ? 8 : 1;
    if (unit == 0 || head.cut())
        return tvkNotRecognised;
    Raster raster("MGR bitmap", width, height, depth);
    raster.invert();
    // Padding is counted in bits: a row of 100 pixels with 1 bit each and a unit of 16 takes 112
    // bits, or 14 bytes.
    const int64_t rowBits = int64_t(raster.Width) * raster.BitsPerPlane;
    return readStoredRows(stream, context, raster, {hasDepth ? 8 : 6, roundedUp(rowBits, unit) / 8});
}

// The blue plane comes first.
short LoadStarbase(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 256 + 768);
    const uint32_t width = head.at(52).be32(), height = head.be32();
    const uint32_t bits = head.at(64).be32(), pixelMode = head.be32(), planes = head.be32(),
                   colours = head.at(84).be32();
    if (head.at(256).cut() || (bits != 8 && bits != 24) || (pixelMode != 1 && pixelMode != 8) ||
        (planes != 1 && planes != 3))
        return tvkNotRecognised;
    Raster raster("Starbase", width, height, 8, planes, FlagSeparatePlanes | FlagBgr);
    const int64_t offset = 256 + 3 * int64_t(colours);
    if (stream->Size > offset + int64_t(raster.Width) * raster.Height * bits / 8)
        return tvkNotRecognised;
    // The check of the header size has left the reader at 256, where the palette starts. At most
    // 256 entries are read, which fill the remaining 768 bytes of the reader, while the row offset
    // counts all the colours given.
    if (colours > 0)
        raster.readPalette(head, std::min(colours, 256u));
    return readStoredRows(stream, context, raster, offset);
}

short LoadIcn(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int textBytes = 72, paletteBytes = 768;
    // Both readers take their bytes from the stream in turn, so the text has to be declared before
    // the palette.
    ByteReader text(stream, textBytes), palette(stream, paletteBytes);
    std::optional<int> numbers[7];
    for (std::optional<int>& number : numbers)
        number = readDecimal(text);
    Raster raster("AT&T Multigen", numbers[5].value_or(0), numbers[6].value_or(0), 8);
    // The second number must be the palette size, which serves as the signature. If it is missing,
    // the empty optional is unequal too and the file is refused.
    if (numbers[1] != paletteBytes || stream->Size < raster.storedBytes() + paletteBytes)
        return tvkNotRecognised;
    raster.readPalette(palette, 256, PaletteRgb | PaletteSeparate);
    return readStoredRows(stream, context, raster, textBytes + paletteBytes);
}

}  // namespace

// The PM, Ximage, MGR and multigen rows give no signature, so their loaders have to turn down
// foreign files themselves.
extern const FormatRows workstationFormats = {
    formatRow("pm", "PM", "pm").reads(LoadPm).byContent(),
    formatRow("cmu", "CMU Window Manager", "cmu").signature("\xF1\0\x40\xBB").reads(LoadCmu).byContent(),
    formatRow("fbm", "Fuzzy bitmap", "fbm,cbm").signature("%bitmap").reads(LoadFbm).byContent(),
    formatRow("xim", "Ximage", "xim").reads(LoadXim).byContent(),
    formatRow("fit", "FIT", "fit").signature("IT0").reads(LoadFit).byContent(),
    formatRow("arf", "ARF", "arf").signature("\xBB\xBB\xBA\xAD\0\0\0\2").reads(LoadArf).byContent(),
    formatRow("mgr", "MGR bitmap", "mgr").weak().reads(LoadMgr).byContent(),
    formatRow("star", "Starbase", "img").signature("\0\0\0\1", 16).reads(LoadStarbase),
    formatRow("icn", "AT&T multigen", "icn").reads(LoadIcn),
};
