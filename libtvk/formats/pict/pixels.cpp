/*
 * Parses the operands of the opcodes that carry pixels, then steps over the rows behind them or
 * unpacks these one by one into the buffer of the loaded picture. The constructor of PictPixels
 * leaves the reader at the first row, so skipRows or read has to come next on the same reader.
 * Both find where a row ends with readRowSize, which goes by the row size and packing in the pixel
 * map. Patterns pass through the same helpers, but their pixels are dropped.
 */
#include "libtvk/formats/pict/pixels.h"

#include <algorithm>

namespace {

PictPixelMap readPixelMap(ByteReader& in, bool direct)
{
    PictPixelMap map = {};
    if (direct)
        in.skip(4);  // an address
    // The top bit tells a pixel map from a plain bitmap: 0x8050 is a pixel map with rows of 80
    // bytes, 0x0050 a bitmap. Direct pixels count as a pixel map either way.
    const int rowBytes = in.be16();
    map.rowBytes = rowBytes & 0x7FFF;
    map.isBitmap = !direct && rowBytes == map.rowBytes;
    map.top = int16_t(in.be16());
    map.left = int16_t(in.be16());
    // The box is stored as top, left, bottom, right in signed numbers, so these reads must keep
    // their order. A reversed box gives a negative size, which read declines and skipRows takes as
    // no rows.
    map.height = int16_t(in.be16()) - map.top;
    map.width = int16_t(in.be16()) - map.left;
    map.pixelSize = map.components = map.componentSize = 1;
    // A bitmap ends here, with one bit per pixel; the fields below are stored for pixel maps only.
    if (map.isBitmap)
        return map;
    in.skip(2);  // version
    const int packing = in.be16();
    // For indexed pixels the stored packing is ignored, so isPacked then depends on rowBytes
    // alone.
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

// Leaves a message without stopping the load, and only for the first oddity found.
void noteOddities(const PictPixelMap& map, _ld_fileio* context)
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
    // The number stored is the last index, not the count, hence the <=. Entries beyond 255 are
    // still read, to keep the reader in step, but the palette has no room for them.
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
size_t readRowSize(ByteReader& in, const PictPixelMap& map)
{
    if (!map.isPacked())
        return size_t(map.storedBytes());
    if (map.rowBytes > 250)
        return in.be16();
    // Some programs write a two-byte size from 201 on. No packed row is empty, so a 0 is such a high byte.
    const size_t size = in.u8();
    return size == 0 && map.rowBytes > 200 ? in.u8() : size;
}

// Reads big-endian 16-bit pixels, run-length coded if `packed`, and stores them little-endian.
void unpackWords(ByteReader& in, bool packed, unsigned char* row, int words)
{
    while (words > 0 && in.left() > 0) {
        // A head below 128 comes before head + 1 separate words, one above 128 before a single
        // word to repeat 257 - head times, and 128 does nothing. So 2 announces three words, and
        // 254 one word used three times. Unpacked rows act as if every word had a head of 0. The
        // count is cut to the words still wanted, so the row cannot overflow.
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
short ReadPictPixData(ByteReader& in, _ld_fileio* context, const PictPixelMap& map, const _ld_info& info)
{
    const int rowBytes = tvkStoredRowBytes(info);
    for (int y = 0; y < info.Height; ++y) {
        const size_t size = readRowSize(in, map);
        const uint8_t* const data = in.take(size);
        if (!data)
            return tvkReadError;
        ByteReader row(data, size);
        // The same buffer serves every row, so without this a short row would show the end of the
        // one before.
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

void describeDirect(const PictPixelMap& map, _ld_info* info)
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
    // Holds for four planes of 8 bits as well as for unpacked pixels of 32 bits, but not for three
    // planes.
    if (info->NumberOfPlanes * info->BitsPerPlane == 32)
        info->Flags = FlagArgb | FlagAlphaIfUsed;
}

void describe(const PictPixelMap& map, bool direct, _ld_info* info)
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
    // Has to come last, because it replaces some of the values set above.
    if (direct)
        describeDirect(map, info);
}

bool isReadable(const PictPixelMap& map, bool direct)
{
    return direct ? map.pixelSize == 16 || map.pixelSize == 24 || map.pixelSize == 32 : map.pixelSize <= 8;
}

}  // namespace

// The member isDirect is declared before map, so it is already set when readPixelMap needs it. Odd
// opcodes, such as 0x99, have a region after the mode.
PictPixels::PictPixels(ByteReader& in, int opcode)
    : isDirect(opcode >= DirectBits), map(readPixelMap(in, isDirect))
{
    const bool hasRegion = opcode & 1;
    if (!isDirect && !map.isBitmap)
        readColours(in, palette);
    from = tvkReadPictBox(in);
    to = tvkReadPictBox(in);
    mode = in.be16();
    if (hasRegion)
        region = PictRegion(in);
}

void PictPixels::skipRows(ByteReader& in) const
{
    for (int y = 0; y < map.height && !in.cut(); ++y)
        in.skip(readRowSize(in, map));
}

short PictPixels::read(ByteReader& in, _ld_fileio* context) const
{
    const int largestSide = 15999;
    if (!isDirect && !map.isBitmap)
        noteOddities(map, context);
    // Checked before the picture is announced to the context, as are the depths below.
    if (std::min(map.width, map.height) < 1 || std::max(map.width, map.height) > largestSide)
        return tvkDecline(context, "APPLE pict : Bad picture's size !");
    if (!isReadable(map, isDirect))
        return tvkDecline(context, "APPLE pict : Bad pixel size !");

    _ld_info info;
    describe(map, isDirect, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    RowFeeder rows(context, info);
    if (map.isBitmap)
        rows.setPalette(PaletteInvertBits, 0, nullptr);
    else if (!isDirect)
        rows.setPalette(PaletteRgb, 8, palette);
    return ReadPictPixData(in, context, map, info);
}

void tvkSkipPictPattern(ByteReader& in)
{
    const int type = in.be16();
    in.skip(8);  // the pattern in black and white
    if (type == 2)
        in.skip(6);
    // Only type 1 goes on with a pixel map, colours and rows. The colours are read just to reach
    // the first row.
    if (type != 1)
        return;
    const PictPixelMap map = readPixelMap(in, false);
    unsigned char unused[3 * 256];
    readColours(in, unused);
    for (int y = 0; y < map.height && !in.cut(); ++y)
        in.skip(readRowSize(in, map));
}
