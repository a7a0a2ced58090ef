// Bitmaps of Windows and OS/2. Rows are padded to four bytes, and the bottom one comes first unless the
// height is negative.
#include "libtvk/formats/bmp/layout.h"

#include <algorithm>
#include <cstdlib>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/dds/blocks.h"
#include "libtvk/formats/shared/colourmasks.h"

namespace {

const uint32_t shortHeaderSize = 16, longestHeaderSize = 124;
const int masksAt = fileHeaderSize + windowsHeaderSize;  // after the 40-byte header, or inside a longer one

// Sides are 64-bit because a file can hold -2^31, whose magnitude does not fit into an int32_t.
struct Header {
    uint32_t pixelsAt, size;
    int64_t width, height;
    int planes, bits;
    uint32_t compression, colours;
    int xDpi, yDpi;
    bool topDown;

    bool isOs2() const { return size <= shortHeaderSize; }
    bool isDxt() const { return compression == le32Of("DXT1") || compression == le32Of("DXT3"); }
    bool isRle() const { return compression == Rle8 || compression == Rle4; }

    uint32_t end() const { return fileHeaderSize + size; }
    uint32_t colourBytes() const { return size == os2HeaderSize ? 3 : 4; }
    // A count of 0 stands for a full palette, so 4 bits give 16. The cap of 256 matches the buffer
    // in LoadBmpData, and callers ask only for depths up to 8, which keeps the shift in range.
    uint32_t colourCount() const { return std::min(colours ? colours : 1u << bits, 256u); }
};

int dpiOf(uint32_t pixelsPerMetre)
{
    return int(pixelsPerMetre * metresPerInch + 0.5);
}

Header readHeader(ByteReader& in)
{
    Header h = {};
    in.skip(8);  // the file's size, two spare words
    h.pixelsAt = in.le32();
    h.size = in.le32();
    const bool words = h.size == os2HeaderSize;
    h.width = words ? in.le16() : int32_t(in.le32());
    h.height = words ? in.le16() : int32_t(in.le32());
    h.planes = in.le16();
    h.bits = in.le16();
    // Unusual depths move to one that is handled: 15 becomes 16, and 9 to 14 become 8.
    if (h.bits == 15)
        h.bits = 16;
    else if (h.bits > 8 && h.bits < 15)
        h.bits = 8;
    // The two short headers end here. The zeroes set above then mean uncompressed pixels, no
    // resolution and a full palette.
    if (!h.isOs2()) {
        h.compression = in.le32();
        in.skip(4);  // size of the pixels
        h.xDpi = dpiOf(in.le32());
        h.yDpi = dpiOf(in.le32());
        h.colours = in.le32();
        in.skip(4);
    }
    // The sign has to be read before abs removes it.
    h.topDown = h.height < 0;
    h.width = std::abs(h.width);
    h.height = std::abs(h.height);
    return h;
}

bool isBitmap(const Header& h)
{
    if (h.size != os2HeaderSize && h.size != shortHeaderSize &&
        (h.size < windowsHeaderSize || h.size > longestHeaderSize))
        return false;
    // DXT files are accepted before planes and depth are looked at, so both can hold any value
    // here.
    if (h.isDxt())
        return true;
    if (h.planes > 1 || h.bits < 1)
        return false;
    switch (h.compression) {
        case Plain:
            return h.bits <= 8 || h.bits == 16 || h.bits == 24 || h.bits == 32;
        case Rle8:
            return h.bits == 8;
        case Rle4:
            return h.bits == 4;
        case BitFields:
            return h.bits == 16 || h.bits == 24 || h.bits == 32;
        default:
            return false;
    }
}

// The colours between the header and the pixels, as B,G,R.
void readPalette(ByteReader& in, const Header& h, unsigned char* palette)
{
    // Relies on placeOfPixels having put pixelsAt at or after the header's end; otherwise the
    // unsigned difference would wrap. Entries that would overlap the pixels are not read: with a
    // 40-byte header and pixels at 118, (118 - 54) / 4 = 16 colours fit, and the rest stay black.
    const uint32_t room = (h.pixelsAt - h.end()) / h.colourBytes();
    in.seek(h.end());
    for (uint32_t i = 0; i < std::min(h.colourCount(), room); ++i) {
        in.copy(palette + 3 * i, 3);
        in.skip(h.colourBytes() - 3);
    }
}

// Some programs leave out where the pixels begin, or forget the palette before them.
uint32_t placeOfPixels(const Header& h)
{
    // An offset up to the header's end leaves no room for colours, so a palette is assumed: 8
    // bits, a 40-byte header and a count of 0 give 54 + 256 * 4 = 1078. Deeper pixels start no
    // earlier than the header's end.
    if (h.bits <= 8 && h.pixelsAt <= h.end())
        return h.end() + h.colourCount() * h.colourBytes();
    return std::max(h.pixelsAt, h.end());
}

ColourMasks readMasks(ByteReader& in, const Header& h)
{
    // Masks count only if all three lie before the pixels, in bytes 54 to 65. Otherwise 16 bits
    // are taken as 5-6-5, and 32 bits as one byte per colour.
    if (h.pixelsAt < masksAt + 12)
        return h.bits == 16 ? ColourMasks{0xF800, 0x7E0, 0x1F, 0} : ColourMasks{0xFF0000, 0xFF00, 0xFF, 0};
    in.seek(masksAt);
    ColourMasks masks = {in.le32(), in.le32(), in.le32(), 0};
    // A fourth mask is there if the header reaches over it, 40 + 16 = 56 bytes, or if exactly four
    // fit before the pixels.
    if (h.size >= 56 || h.pixelsAt == masksAt + 16)
        masks.alpha = in.le32();
    return masks;
}

// Unpacks 4-bit pixels, the high nibble first.
void putHalves(const uint8_t* values, int count, RowFeeder& rows)
{
    unsigned char pixels[255];
    for (int i = 0; i < count; ++i)
        pixels[i] = values[i / 2] >> (i & 1 ? 0 : 4) & 15;
    rows.put(pixels, size_t(count));
}

// RLE8 or, with `halves`, RLE4: pairs of a count and a value. A count of 0 introduces a command.
void readRuns(ByteReader& in, RowFeeder& rows, bool halves)
{
    while (!rows.done()) {
        const int count = in.u8();
        const uint8_t value = in.u8();
        if (in.cut())
            return;
        // What does not fit into the row is dropped.
        const int wanted = std::min<int>(count ? count : value, rows.room());
        if (count > 0 && halves) {
            // The longest run, 255 nibbles, needs 128 bytes. Both nibbles of the value repeat, so
            // 0x12 yields 1, 2, 1, 2.
            uint8_t run[128];
            memset(run, value, sizeof run);
            putHalves(run, wanted, rows);
        } else if (count > 0) {
            rows.fill(value, size_t(wanted));
        } else if (value == EndOfRow) {
            rows.endRow();
        } else if (value == EndOfPicture) {
            rows.endPicture();
        } else if (value == Jump) {
            // The target column is worked out before any row ends, because endRow changes what
            // used() returns. Skipped pixels become colour 0, and the clamp handles a target
            // behind the current place or past the row's edge.
            const int column = rows.used() + in.u8();
            for (int down = in.u8(); down > 0; --down)
                rows.endRow();
            rows.fill(0, size_t(std::clamp(column - rows.used(), 0, rows.room())));
        } else {
            // Literal pixels: 5 of them take 3 bytes in RLE4 and 5 in RLE8, and an odd size is
            // followed by a padding byte. All bytes are consumed even when the row has less room,
            // or the next pair would be read from the wrong place.
            const size_t size = size_t(halves ? (value + 1) / 2 : value);
            const uint8_t* const pixels = in.take(size);
            if (pixels && halves)
                putHalves(pixels, wanted, rows);
            else if (pixels)
                rows.put(pixels, size_t(wanted));
            in.skip(size & 1);
        }
    }
}

void describe(const Header& h, const char* description, _ld_info* info)
{
    LoadInfoInit(info);
    info->Origin = h.topDown ? 0 : OriginBottom;
    info->Width = int(h.width);
    info->Height = int(h.height);
    info->BitsPerPlane = int16_t(h.bits);
    info->BytesPerPlane = tvkPaddedBytes(h.width, h.bits, 4);
    info->Xdpi = h.xDpi;
    info->Ydpi = h.yDpi;
    if (h.bits == 24)
        info->Flags = FlagBgr;
    else if (h.bits == 32)
        info->Flags = FlagBgra | FlagAlphaIfUsed;
    // readRuns unpacks both kinds to a byte per pixel, so the packed row length no longer applies.
    if (h.isRle()) {
        info->Flags = FlagBytePerPixel;
        info->BytesPerPlane = 0;
        info->Compression = CompressionRle;
    }
    tvkSetText(info->Description, description ? description : h.isOs2() ? "OS/2 Bitmap" : "Windows Bitmap");
}

short readDxt(_tvk_iostream_* stream, _ld_fileio* context, int64_t base, const Header& h, _ld_info* info)
{
    const int blocksAt = 74;
    tvkSetText(info->Description, "Windows Bitmap (DXT)");
    fseeko(stream->File, base + blocksAt, SEEK_SET);
    return DDSExtract(stream, context, info, h.compression);
}

}  // namespace

short LoadBmpData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int64_t base)
{
    ByteReader head(stream, 2048);  // with masks and colours
    const bool named = head.u8() == 'B' && head.u8() == 'M';
    Header h = readHeader(head);
    if (!named || head.cut() || !isBitmap(h))
        return tvkNotRecognised;
    // Has to precede readPalette and the seek to the pixels, which both use the corrected offset.
    h.pixelsAt = placeOfPixels(h);
    if (h.width == 0 || h.height == 0)
        return tvkDecline(context, "Windows Bitmap : Bad picture's size !");

    _ld_info info;
    describe(h, description, &info);
    if (h.isDxt())
        return readDxt(stream, context, base, h, &info);
    fseeko(stream->File, base + h.pixelsAt, SEEK_SET);
    // Files of 24 bits skip the masks and are read as B,G,R like plain ones.
    if (h.compression == BitFields && h.bits != 24) {
        const ColourMasks masks = readMasks(head, h);
        info.Flags = FlagAlphaIfUsed;
        return masks.hasColours() ? tvkLoadMaskedPixels(stream, context, masks, &info) : short(tvkReadError);
    }
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    unsigned char palette[3 * 256] = {};
    // Created once InitializeReadBlock has accepted `info`. Uncompressed files use it for the
    // palette only; ReadUncompressedData delivers their rows.
    RowFeeder rows(context, info);
    if (h.bits <= 8) {
        readPalette(head, h, palette);
        rows.setPalette(PaletteBgr, 8, palette);
    }
    if (!h.isRle())
        return ReadUncompressedData(stream, context, &info);
    ByteReader in(stream);
    readRuns(in, rows, h.bits == 4);
    return rows.result();
}

short LoadBmp(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadBmpData(stream, context, nullptr, 0);
}

// Without `extern` a const object would be invisible to other source files. The rows that read
// share LoadBmp, but only the first is marked byContent.
extern const FormatRows bmpFormats = {
    formatRow("bmp", "Windows Bitmap", "bmp,rle,vga,rl4,rl8,sys")
        .reads(refusingBombs(LoadBmp))
        .writes(SaveBmp, BmpGetFormat)
        .byContent(),
    formatRow("bmp565", "Windows Bitmap RGB565", "bmp").writes(SaveBmp565, Bmp565GetFormat),
    formatRow("os2", "OS/2 Bitmap", "bmp,bga").reads(refusingBombs(LoadBmp)),
    formatRow("dib", "Windows DIB", "dib").reads(refusingBombs(LoadBmp)),
};
