// Macintosh PICT: a list of drawing commands after 512 unused bytes. The first bitmap in it is taken as the
// picture; lines and text are not drawn.
#include "libtvk/formats/pict/pict.h"

#include <algorithm>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/jpeg/data.h"

namespace {

const int headerSize = 512;

enum Opcode {
    NoOpcode = -1,
    PixelPattern = 0x12,  // and the next two opcodes
    PlainBits = 0x90,     // for these three, opcode + 1 is the variant with a clipping region
    PackedBits = 0x98,
    DirectBits = 0x9A,
    EndOfPicture = 0xFF,
    QuickTime = 0x8200,
};

// The operands of opcodes: `bytes` fixed bytes, then optionally a length of `lengthBytes` bytes and that much
// data. `counted` bytes of the length are the length field itself. Unlisted opcodes have no operand.
const struct {
    int first, last;
    size_t bytes;
    int lengthBytes = 0;
    size_t counted = 0;
} PictOpcodeTable[] = {
    {0x01, 0x01, 0, 2, 2}, {0x02, 0x02, 8},    {0x03, 0x03, 2},    {0x04, 0x04, 1},
    {0x05, 0x05, 2},       {0x06, 0x07, 4},    {0x08, 0x08, 2},    {0x09, 0x0A, 8},
    {0x0B, 0x0C, 4},       {0x0D, 0x0D, 2},    {0x0E, 0x0F, 4},    {0x10, 0x10, 8},
    {0x11, 0x11, 1},       {0x15, 0x16, 2},    {0x1A, 0x1B, 6},    {0x1D, 0x1D, 6},
    {0x1F, 0x1F, 6},       {0x20, 0x20, 8},    {0x21, 0x21, 4},    {0x22, 0x22, 6},
    {0x23, 0x23, 2},       {0x24, 0x27, 0, 2}, {0x28, 0x28, 4, 1}, {0x29, 0x2A, 1, 1},
    {0x2B, 0x2B, 2, 1},    {0x2C, 0x2F, 0, 2}, {0x30, 0x37, 8},    {0x40, 0x47, 8},
    {0x50, 0x57, 8},       {0x60, 0x67, 12},   {0x68, 0x6F, 4},    {0x70, 0x77, 0, 2, 2},
    {0x80, 0x87, 0, 2, 2}, {0x92, 0x97, 0, 2}, {0x9C, 0x9F, 0, 2}, {0xA0, 0xA0, 2},
    {0xA1, 0xA1, 2, 2},    {0xA2, 0xAF, 0, 2}, {0xD0, 0xFE, 0, 4}, {0x8100, 0xFFFF, 0, 4},
};

void skipCounted(ByteReader& in, int lengthBytes, size_t counted)
{
    const size_t length = lengthBytes == 1 ? in.u8() : lengthBytes == 2 ? in.be16() : in.be32();
    in.skip(length - std::min(length, counted));
}

void skipRegion(ByteReader& in)
{
    skipCounted(in, 2, 2);
}

void skipOperand(ByteReader& in, int opcode)
{
    if (opcode >= 0x100 && opcode < 0x8000)
        return in.skip(size_t(opcode >> 8) * 2);
    for (const auto& row : PictOpcodeTable)
        if (opcode >= row.first && opcode <= row.last) {
            in.skip(row.bytes);
            if (row.lengthBytes)
                skipCounted(in, row.lengthBytes, row.counted);
            return;
        }
}

struct PixelMap {
    int rowBytes;
    bool isBitmap;
    int width, height;
    int packing;  // 0: the default for the depth; 1: none; 2: none, and without the pad byte
    int xDpi, yDpi;
    int pixelType, pixelSize, components, componentSize;

    bool isPacked() const { return rowBytes >= 8 && packing != 1 && packing != 2; }
    int storedBytes() const { return packing == 2 ? rowBytes / 4 * 3 : rowBytes; }
};

PixelMap readPixelMap(ByteReader& in, bool direct)
{
    PixelMap map = {};
    if (direct)
        in.skip(4);  // an address
    const int rowBytes = in.be16();
    map.rowBytes = rowBytes & 0x7FFF;
    map.isBitmap = !direct && rowBytes == map.rowBytes;
    const int top = int16_t(in.be16()), left = int16_t(in.be16());
    map.height = int16_t(in.be16()) - top;
    map.width = int16_t(in.be16()) - left;
    map.pixelSize = map.components = map.componentSize = 1;
    if (map.isBitmap)
        return map;
    in.skip(2);  // version
    const int packing = in.be16();
    map.packing = direct ? packing : 0;
    in.skip(4);
    map.xDpi = in.be16();
    in.skip(2);  // the fraction
    map.yDpi = in.be16();
    in.skip(2);
    map.pixelType = in.be16();
    map.pixelSize = in.be16();
    map.components = in.be16();
    map.componentSize = in.be16();
    in.skip(3 * 4);
    return map;
}

void noteOddities(const PixelMap& map, _ld_fileio* context)
{
    if (map.pixelType != 0)
        tvkSetText(context->ErrorText, "APPLE pict : Bad pixel type !");
    else if (map.components != 1)
        tvkSetText(context->ErrorText, "APPLE pict : Bad cmpCount != 1 !");
    else if (map.componentSize != map.pixelSize)
        tvkSetText(context->ErrorText, "APPLE pict : Bad pixel size !");
}

// Only the high byte of each 16-bit level is used.
void readColours(ByteReader& in, unsigned char* palette)
{
    const int inOrder = 0x8000;
    in.skip(4);
    const int flags = in.be16(), last = in.be16();
    for (int i = 0; i <= last && !in.cut(); ++i) {
        const int named = in.be16(), index = flags & inOrder ? i : named;
        unsigned char colour[3];
        for (unsigned char& level : colour)
            level = (unsigned char)(in.be16() >> 8);
        if (index < 256)
            memcpy(palette + 3 * index, colour, sizeof colour);
    }
}

// The stored size of the next row, in bytes.
size_t readRowSize(ByteReader& in, const PixelMap& map)
{
    if (!map.isPacked())
        return size_t(map.storedBytes());
    if (map.rowBytes > 250)
        return in.be16();
    // Some programs write a two-byte size from 201 on. No packed row is empty, so a 0 is such a high byte.
    const size_t size = in.u8();
    return size == 0 && map.rowBytes > 200 ? in.u8() : size;
}

void skipPixelPattern(ByteReader& in)
{
    const int type = in.be16();
    in.skip(8);  // the pattern in black and white
    if (type == 2)
        in.skip(6);
    if (type != 1)
        return;
    const PixelMap map = readPixelMap(in, false);
    unsigned char unused[3 * 256];
    readColours(in, unused);
    for (int y = 0; y < map.height && !in.cut(); ++y)
        in.skip(readRowSize(in, map));
}

// Reads big-endian 16-bit pixels, run-length coded if `packed`, and stores them little-endian.
void unpackWords(ByteReader& in, bool packed, unsigned char* row, int words)
{
    while (words > 0 && in.left() > 0) {
        const int head = packed ? in.u8() : 0;
        const int count = std::min(head < 128 ? head + 1 : head > 128 ? 257 - head : 0, words);
        int word = 0;
        for (int i = 0; i < count; ++i) {
            if (i == 0 || head < 128)
                word = in.be16();
            *row++ = (unsigned char)word;
            *row++ = (unsigned char)(word >> 8);
        }
        words -= count;
    }
}

// A row with too little data is padded with zeros; its stored size still says where the next one begins.
short ReadPictPixData(ByteReader& in, _ld_fileio* context, const PixelMap& map, const _ld_info& info)
{
    const int rowBytes = tvkStoredRowBytes(info);
    for (int y = 0; y < info.Height; ++y) {
        const size_t size = readRowSize(in, map);
        const uint8_t* const data = in.take(size);
        if (!data)
            return tvkReadError;
        ByteReader row(data, size);
        memset(info.Buffer, 0, size_t(rowBytes));
        if (map.pixelSize == 16)
            unpackWords(row, map.isPacked(), info.Buffer, info.Width);
        else if (map.isPacked())
            tvkUnpackBits(row, info.Buffer, rowBytes);
        else
            row.copy(info.Buffer, size_t(rowBytes));
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

void describeDirect(const PixelMap& map, _ld_info* info)
{
    const bool hasAlpha = map.pixelSize == 32 && map.components != 3;
    tvkSetText(info->Description, "Macintosh PICT 2 (DirectBits Pixmap)");
    info->BytesPerPlane = 0;
    if (map.pixelSize == 16) {
        info->Flags = Flag555;
    } else if (map.isPacked()) {  // each row holds its reds, greens and blues one after another
        info->NumberOfPlanes = hasAlpha ? 4 : 3;
        info->BitsPerPlane = 8;
    } else {
        info->BitsPerPlane = map.packing == 2 ? 24 : 32;
    }
    if (info->NumberOfPlanes * info->BitsPerPlane == 32)
        info->Flags = FlagArgb | FlagAlphaIfUsed;
}

void describe(const PixelMap& map, bool direct, _ld_info* info)
{
    LoadInfoInit(info);
    info->Width = map.width;
    info->Height = map.height;
    info->BitsPerPlane = int16_t(map.pixelSize);
    info->BytesPerPlane = map.rowBytes;
    info->Xdpi = map.xDpi;
    info->Ydpi = map.yDpi;
    info->Compression = CompressionRle;
    tvkSetText(info->Description, map.isBitmap ? "Macintosh PICT (Bitmap)" : "Macintosh PICT (Pixmap)");
    if (direct)
        describeDirect(map, info);
}

bool isReadable(const PixelMap& map, bool direct)
{
    return direct ? map.pixelSize == 16 || map.pixelSize == 24 || map.pixelSize == 32 : map.pixelSize <= 8;
}

short readPixels(ByteReader& in, _ld_fileio* context, int opcode)
{
    const int largestSide = 15999, rectangleBytes = 8;
    const bool direct = opcode >= DirectBits, hasRegion = opcode & 1;
    const PixelMap map = readPixelMap(in, direct);
    unsigned char palette[3 * 256] = {};
    if (!direct && !map.isBitmap) {
        noteOddities(map, context);
        readColours(in, palette);
    }
    in.skip(2 * rectangleBytes + 2);  // source and destination rectangles, transfer mode
    if (hasRegion)
        skipRegion(in);
    if (in.cut())
        return tvkNotRecognised;
    if (std::min(map.width, map.height) < 1 || std::max(map.width, map.height) > largestSide)
        return tvkDecline(context, "APPLE pict : Bad picture's size !");
    if (!isReadable(map, direct))
        return tvkDecline(context, "APPLE pict : Bad pixel size !");

    _ld_info info;
    describe(map, direct, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    RowFeeder rows(context, info);
    if (map.isBitmap)
        rows.setPalette(PaletteInvertBits, 0, nullptr);
    else if (!direct)
        rows.setPalette(PaletteRgb, 8, palette);
    const short result = ReadPictPixData(in, context, map, info);
    // Only the first bitmap is read. Anything more than the closing opcodes means further bands or drawings.
    const size_t longestEnding = 32;
    if (result == tvkOk && in.left() > longestEnding)
        context->PictureFlags |= tvkPictureHoldsMore;
    return result;
}

short declineFormat(_ld_fileio* context)
{
    return tvkDecline(context, "APPLE pict : Bad picture's format !");
}

bool hasPixels(int opcode)
{
    const int first = opcode & ~1;
    return first == PlainBits || first == PackedBits || first == DirectBits;
}

// Skips drawing commands and returns the first opcode that holds pixels or ends the picture; NoOpcode at the
// end of the file. Version 2 (`words`) has two-byte opcodes at even offsets.
int findPicture(ByteReader& in, bool words)
{
    for (;;) {
        if (words)
            in.skip(in.position() & 1);
        const int opcode = words ? in.be16() : in.u8();
        if (in.cut())
            return NoOpcode;
        if (opcode == EndOfPicture || opcode == QuickTime || hasPixels(opcode))
            return opcode;
        if (opcode >= PixelPattern && opcode < PixelPattern + 3)
            skipPixelPattern(in);
        else
            skipOperand(in, opcode);
    }
}

// Pictures that QuickTime has compressed are mostly JPEG files behind a description of varying length.
short readQuickTime(_tvk_iostream_* stream, ByteReader& in, _ld_fileio* context)
{
    static const unsigned char begin[] = {0xFF, 0xD8, 0xFF};
    const uint8_t* const end = in.data() + in.left();
    const uint8_t* const jpeg = std::search(in.data(), end, begin, begin + sizeof begin);
    if (jpeg == end)
        return declineFormat(context);
    // Large pictures are split into bands. Anything else that follows is the notice for computers without
    // QuickTime.
    skipOperand(in, QuickTime);
    if (findPicture(in, true) == QuickTime)
        context->PictureFlags |= tvkPictureHoldsMore;
    fseeko(stream->File, jpeg - end, SEEK_END);
    return LoadJpegData(stream, context, "Macintosh PICT 2", 0);
}

}  // namespace

short LoadPict(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int frameBytes = 10;
    const uint16_t firstVersion = 0x1101, secondVersion = 0x0011;
    fseeko(stream->File, headerSize, SEEK_SET);
    ByteReader head(stream, frameBytes + 2);
    head.skip(frameBytes);
    const uint16_t version = head.be16();
    if (version != firstVersion && version != secondVersion)
        return tvkNotRecognised;

    const bool words = version == secondVersion;
    ByteReader in(stream);
    in.skip(words ? 2 : 0);
    switch (const int opcode = findPicture(in, words)) {
        case NoOpcode:
            return tvkNotRecognised;
        case EndOfPicture:
            return declineFormat(context);
        case QuickTime:
            return readQuickTime(stream, in, context);
        default:
            return readPixels(in, context, opcode);
    }
}

extern const FormatRows pictFormats = {
    formatRow("pict", "QuickDraw picture", "pict,pct,pic").reads(refusingBombs(LoadPict)).byContent(),
};
