// Bitmaps of Windows and OS/2. Rows are padded to four bytes, and the bottom one comes first unless the
// height is negative.
#include "bmp.h"

#include <algorithm>
#include <cstdlib>

#include "ddsblocks.h"

namespace {

const double inch = 0.30479 / 12;  // in metres

// The values are those stored in the file's compression field, so their order must not change.
enum Compression : uint32_t { Plain, Rle8, Rle4, BitFields };

const int fileHeaderSize = 14, os2HeaderSize = 12, shortHeaderSize = 16, windowsHeaderSize = 40;
const int masksAt = fileHeaderSize + windowsHeaderSize;  // behind that header, or a part of a longer one

// The parts of both file headers that decide how to read. After readHeader the sides are not
// negative, and topDown alone tells the direction of the rows.
struct Header {
    uint32_t pixelsAt, size;
    int64_t width, height;
    int planes, bits;
    uint32_t compression, colours;
    int xDpi, yDpi;
    bool topDown;

    // isBitmap admits no sizes below 40 except 12 and 16, so this covers exactly those two.
    bool isOs2() const { return size <= shortHeaderSize; }
    bool isDxt() const { return compression == tvkFourCC("DXT1") || compression == tvkFourCC("DXT3"); }
    bool isRle() const { return compression == Rle8 || compression == Rle4; }
};

int dpiOf(uint32_t pixelsPerMetre)
{
    // Adding 0.5 rounds to the nearest whole number: 2835 pixels per metre give 72.007 and so 72.
    return int(pixelsPerMetre * inch + 0.5);
}

Header readHeader(ByteReader& in)
{
    Header h = {};
    // The caller has already consumed the two letters of the signature, so this skip ends at byte
    // 10.
    in.skip(8);  // the file's size, two spare words
    h.pixelsAt = in.le32();
    h.size = in.le32();
    // The 12-byte header holds its sides as unsigned 16-bit words. The others hold signed 32-bit
    // numbers, and only there can the height be negative.
    const bool words = h.size == os2HeaderSize;
    h.width = words ? in.le16() : int32_t(in.le32());
    h.height = words ? in.le16() : int32_t(in.le32());
    h.planes = in.le16();
    h.bits = in.le16();
    // Pixels of 15 bits also occupy two bytes, so from here on they are handled as 16.
    if (h.bits == 15)
        h.bits = 16;
    // The short headers end before these fields. The zeros from the initialisation then stand for
    // Plain, no known resolution and a full palette.
    if (!h.isOs2()) {
        h.compression = in.le32();
        in.skip(4);  // size of the pixels
        h.xDpi = dpiOf(in.le32());
        h.yDpi = dpiOf(in.le32());
        h.colours = in.le32();
        in.skip(4);
    }
    h.topDown = h.height < 0;
    // The sides are kept in 64 bits so that even -2147483648 can be negated without overflow.
    h.width = std::abs(h.width);
    h.height = std::abs(h.height);
    return h;
}

bool isBitmap(const Header& h)
{
    if (h.size != os2HeaderSize && h.size != shortHeaderSize && h.size < windowsHeaderSize)
        return false;
    // Compressed blocks are accepted before the tests of planes and bits, which therefore say
    // nothing about them.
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
    // Only the 12-byte header goes with entries of three bytes; the 16-byte one already has four.
    const uint32_t entryBytes = h.size == os2HeaderSize ? 3 : 4, begin = fileHeaderSize + h.size;
    // The gap between header and pixels limits the entries. With a 40-byte header and pixels at
    // 118, begin is 54 and there is room for (118 - 54) / 4 = 16. Without a usable gap the limit
    // is 256.
    const uint32_t room = h.pixelsAt > begin ? (h.pixelsAt - begin) / entryBytes : 256;
    // A stored count of 0 means all 2^bits colours. The caller's buffer holds 256, which bounds a
    // larger count from the file, and the shift relies on being called for at most 8 bits.
    const uint32_t count = std::min({h.colours ? h.colours : 1u << h.bits, room, 256u});
    in.seek(begin);
    for (uint32_t i = 0; i < count; ++i) {
        in.copy(palette + 3 * i, 3);
        in.skip(entryBytes - 3);
    }
}

// ---- Pixels whose colours are told by masks ----

struct Masks {
    uint32_t red, green, blue, alpha;
};

Masks readMasks(ByteReader& in, const Header& h)
{
    // Pixels that begin before byte 66 leave no space for three masks, so the usual ones are
    // assumed: 5, 6 and 5 bits for words, and a byte for each channel otherwise.
    if (h.pixelsAt < masksAt + 12)
        return h.bits == 16 ? Masks{0xF800, 0x7E0, 0x1F, 0} : Masks{0xFF0000, 0xFF00, 0xFF, 0};
    in.seek(masksAt);
    // Values in braces are evaluated from left to right, which guarantees that red is read first.
    // A call with parentheses would not.
    Masks masks = {in.le32(), in.le32(), in.le32(), 0};
    // The fourth mask ends at byte 70. It is there if the header itself reaches that far (14 + 56)
    // or if the pixels begin exactly behind it.
    if (h.size >= 56 || h.pixelsAt == masksAt + 16)
        masks.alpha = in.le32();
    return masks;
}

// False when no flags describe such pixels.
bool findFlags(const Masks& masks, int bits, uint32_t* flags)
{
    static const struct {
        int bits;
        uint32_t red, green, blue, flags;
    } known[] = {
        {16, 0x7C00, 0x3E0, 0x1F, Flag555},
        {16, 0xF800, 0x7E0, 0x1F, Flag565},
        {16, 0xF00, 0xF0, 0xF, Flag4444Low},
        {32, 0xFF0000, 0xFF00, 0xFF, FlagBgra | FlagAlphaIfUsed},
        {32, 0xFF000000, 0xFF0000, 0xFF00, FlagBgr | FlagAlphaIfUsed},
        {32, 0xFF00, 0xFF0000, 0xFF000000, FlagArgb | FlagAlphaIfUsed},
        {32, 0xFF, 0xFF00, 0xFF0000, FlagAlphaIfUsed},
    };
    // An alpha mask is ignored for 32 bits, whose flags deal with alpha themselves. Words with an
    // alpha mask match no row and are decoded by readMaskedRows.
    for (const auto& row : known)
        if (row.bits == bits && row.red == masks.red && row.green == masks.green && row.blue == masks.blue &&
            (bits == 32 || !masks.alpha)) {
            *flags = row.flags;
            return true;
        }
    return false;
}

// Extracts the channel under one mask and scales it to 0..255. An empty mask gives 255, so pixels
// without alpha come out opaque.
class Channel {
public:
    explicit Channel(uint32_t mask) : mask_(mask)
    {
        const int bits = __builtin_popcount(mask);
        // Of a channel wider than 8 bits only the top 8 are kept. The mask 0x3FF00000 has 10 bits
        // from bit 20 on, so the shift is 22.
        shift_ = mask ? __builtin_ctz(mask) + std::max(bits - 8, 0) : 0;
        // The largest value left after the shift, such as 31 for 5 bits. The 1 for an empty mask
        // is a mere placeholder, as level() returns before dividing.
        highest_ = mask ? (1u << std::min(bits, 8)) - 1 : 1;
    }
    unsigned char level(uint32_t pixel) const
    {
        // With the mask 0x7C00, the pixel 0x4000 gives 16 after the shift, and 16 * 255 / 31 =
        // 131.
        return mask_ ? (unsigned char)(((pixel & mask_) >> shift_) * 255 / highest_) : 255;
    }

private:
    uint32_t mask_, highest_;
    int shift_;
};

// Decodes pixels of 16 or 32 bits one by one into red, green, blue and alpha. With a pixelBytes of
// 3 the alpha level is computed but not delivered.
void readMaskedRows(ByteReader& in, RowFeeder& rows, const Header& h, const Masks& masks, size_t pixelBytes)
{
    const Channel channels[] = {Channel(masks.red), Channel(masks.green), Channel(masks.blue),
                                Channel(masks.alpha)};
    const size_t used = size_t(h.width) * h.bits / 8;
    // done() is asked first so that nothing is taken behind the last row. A row that the data do
    // not fill completely ends the loop.
    while (const uint8_t* row = rows.done() ? nullptr : in.take(used)) {
        for (ByteReader pixels(row, used); pixels.left() > 0;) {
            const uint32_t pixel = h.bits == 16 ? pixels.le16() : pixels.le32();
            unsigned char levels[4];
            for (int c = 0; c < 4; ++c)
                levels[c] = channels[c].level(pixel);
            rows.put(levels, pixelBytes);
        }
        // Skips to the next multiple of four bytes: a row of 6 bytes has 2 of padding.
        in.skip(-used & 3);
    }
}

// ---- Run-length coding: pairs of a count and a value, and commands behind a count of 0 ----

enum Command { EndOfRow, EndOfPicture, Jump };

// Expands the codes to one byte per pixel, also for 4-bit pictures, which is why describe()
// replaces the layout of such files. It stops when the rows are full, at the command for the end,
// or when the data run out.
void readRuns(ByteReader& in, RowFeeder& rows, bool nibbles)
{
    const auto put = [&](const uint8_t* values, int count, bool repeated) {
        unsigned char pixels[255];
        for (int i = 0; i < count; ++i) {
            // In a 4-bit run the two halves of the value alternate, high half first: a count of 3
            // with 0x12 gives 1, 2, 1. The counts come from single bytes, so they fit into pixels.
            const int value = values[repeated ? 0 : nibbles ? i / 2 : i];
            pixels[i] = (unsigned char)(!nibbles ? value : i & 1 ? value & 15 : value >> 4);
        }
        // What exceeds the row is dropped, so a run that is too long does not spill into the next
        // row.
        rows.put(pixels, size_t(std::min(count, rows.room())));
    };
    while (!rows.done()) {
        const uint8_t* const pair = in.take(2);
        if (!pair)
            return;
        const int count = pair[0], command = pair[1];
        if (count > 0) {
            put(pair + 1, count, true);
        } else if (command == EndOfRow) {
            rows.endRow();
        } else if (command == EndOfPicture) {
            rows.endPicture();
        } else if (command == Jump) {
            // The target column must be computed before endRow() changes used(). From column 10, a
            // jump of 5 and 2 ends two rows and then fills with colour 0 up to column 15.
            const int column = rows.used() + in.u8();
            for (int down = in.u8(); down > 0; --down)
                rows.endRow();
            rows.fill(0, size_t(std::clamp(column - rows.used(), 0, rows.room())));
        } else {
            // Commands from 3 up are the number of pixels that follow literally. Five 4-bit pixels
            // take 3 bytes, and the skip below passes the byte that pads them to an even size.
            const size_t size = size_t(nibbles ? (command + 1) / 2 : command);
            if (const uint8_t* values = in.take(size))
                put(values, command, false);
            in.skip(size & 1);
        }
    }
}

// ---- Reading ----

void describe(const Header& h, const char* description, _ld_info* info)
{
    LoadInfoInit(info);
    info->Origin = h.topDown ? 0 : OriginBottom;
    info->Width = int(h.width);
    info->Height = int(h.height);
    info->BitsPerPlane = int16_t(h.bits);
    // Rounds the row up to whole groups of 32 bits: 10 pixels of 24 bits give (240 + 31) / 32 * 4
    // = 32 bytes.
    info->BytesPerPlane = int((h.width * h.bits + 31) / 32 * 4);
    info->Xdpi = h.xDpi;
    info->Ydpi = h.yDpi;
    if (h.bits == 24)
        info->Flags = FlagBgr;
    else if (h.bits == 32)
        info->Flags = FlagBgra | FlagAlphaIfUsed;
    if (h.isRle()) {
        info->Flags = FlagBytePerPixel;
        info->BytesPerPlane = info->Width;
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

// Handles masks for which findFlags knows no flags. The stream must already stand at the pixels,
// since the reader created here starts from its position.
short readMasked(_tvk_iostream_* stream, _ld_fileio* context, const Header& h, const Masks& masks,
                 _ld_info* info)
{
    // All three colours need a mask; an empty one would turn its channel to 255 throughout.
    if (!masks.red || !masks.green || !masks.blue)
        return tvkReadError;
    info->Flags = FlagAlphaIfUsed;
    // Pixels of 32 bits deliver four channels even without an alpha mask, and words do so only
    // with one. This describes the converted rows, not those in the file, so they have no padding.
    info->BitsPerPlane = h.bits == 32 || masks.alpha ? 32 : 24;
    info->BytesPerPlane = info->Width * info->BitsPerPlane / 8;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    RowFeeder rows(context, *info);
    ByteReader in(stream);
    readMaskedRows(in, rows, h, masks, size_t(info->BitsPerPlane / 8));
    return rows.result();
}

// ---- Writing ----

bool isCoded(const _sv_fileio& context, int bits)
{
    // The OS/2 header written here has no field for the compression, so it excludes coding, as do
    // depths other than 4 and 8 bits.
    return context.Params.Compression && !context.Params.Os2Header && (bits == 4 || bits == 8);
}

void describe(const _sv_fileio& context, _sv_info* info)
{
    const bool fewColours = context.ColorUsed <= 16;
    SaveInfoInit(info);
    info->Origin = OriginBottom;
    // A picture of 8 bits that uses 16 colours or fewer is stored with 4.
    info->BitsPerPlane = int16_t(context.BitsPerPixel == 8 && fewColours ? 4 : context.BitsPerPixel);
    info->BytesPerPlane = int((int64_t(context.Width) * info->BitsPerPlane + 31) / 32 * 4);
    if (context.Type == tvkTrueColourTypes) {
        info->Flags = context.BitsPerPixel == 24 ? FlagBgr : FlagBgra;
        return;
    }
    info->PaletteKind = PaletteRgb;
    info->PaletteBits = 8;
    // codeRow takes one byte per pixel at either depth, so the padded layout set above is
    // replaced.
    if (isCoded(context, info->BitsPerPlane)) {
        info->Flags = FlagBytePerPixel;
        info->BytesPerPlane = context.Width;
    }
}

void putFileHeader(ByteWriter& out, size_t restOfHead)
{
    out.put("BM", 2);
    // Written as 0 because the size is not known yet; writeFileSize fills it in at byte 2.
    out.le32(0);  // the file's size
    out.le32(0);
    out.le32(uint32_t(fileHeaderSize + restOfHead));
}

// Must be called while the stream stands at the end of the file, because that position is taken as
// the size. Afterwards the stream stands behind the patched field.
void writeFileSize(_tvk_iostream_* stream)
{
    const off_t size = ftello(stream->File);
    fseeko(stream->File, 2, SEEK_SET);
    tvkStreamWriteLongLsbf(uint32_t(size), stream);
}

BitmapHeader headerOf(const _sv_fileio& context, int bits, uint32_t compression)
{
    // The fraction is cut off, but dpiOf rounds it back: 72 dpi become 2834 pixels per metre,
    // which are read as 71.98 and so 72.
    return {context.Width,           context.Height, bits, int(compression), 0, int(context.Xdpi / inch),
            int(context.Ydpi / inch)};
}

void writeHead(_tvk_iostream_* stream, const _sv_fileio& context, const _sv_info& info)
{
    // The palette is written in full, whatever number of colours is used. For 4 bits and a Windows
    // header it takes 64 bytes, which puts the pixels at 14 + 40 + 64 = 118.
    const int bits = info.BitsPerPlane, colours = info.Palette ? 1 << bits : 0;
    ByteWriter out;
    if (context.Params.Os2Header) {
        putFileHeader(out, os2HeaderSize + size_t(colours) * 3);
        out.le32(os2HeaderSize);
        out.le16(context.Width);
        out.le16(context.Height);
        out.le16(1);
        out.le16(bits);
        tvkPutBitmapColours(out, info.Palette, colours, false);
    } else {
        putFileHeader(out, windowsHeaderSize + size_t(colours) * 4);
        const uint32_t compression = !isCoded(context, bits) ? Plain : bits == 8 ? Rle8 : Rle4;
        tvkPutBitmapHeader(out, headerOf(context, bits, compression));
        tvkPutBitmapColours(out, info.Palette, colours, true);
    }
    out.writeTo(stream);
}

// Pixels between two runs, which a count of 0 announces when there are enough of them.
void codeStretch(const unsigned char* pixels, int count, bool nibbles, ByteWriter& out)
{
    // Behind a count of 0, the values 0 to 2 are commands, so a stretch needs at least three
    // pixels. Shorter ones are written as runs.
    if (count > 2) {
        out.u8(0);
        out.u8(count);
    } else if (nibbles && count == 2) {
        // Two different 4-bit pixels fit into one run of 2, since its halves alternate. The loop
        // below packs them into the value.
        out.u8(2);
    } else {
        for (int i = 0; i < count; ++i) {
            out.u8(1);
            out.u8(nibbles ? pixels[i] << 4 : pixels[i]);
        }
        return;
    }
    const int bytes = nibbles ? (count + 1) / 2 : count;
    for (int i = 0; i < bytes; ++i) {
        // The missing partner of an odd last pixel is 0; the test of the index keeps the access
        // within the stretch.
        const int second = 2 * i + 1 < count ? pixels[2 * i + 1] : 0;
        out.u8(nibbles ? pixels[2 * i] << 4 | second : pixels[i]);
    }
    // Literal pixels are padded to an even number of bytes, which readRuns skips. The 8-bit pixels
    // 1 2 3 become 0 3 1 2 3 0.
    if (count > 2 && bytes & 1)
        out.u8(0);
}

// Splits a row into runs of equal pixels and stretches without equal neighbours. The 8-bit row 7 7
// 7 1 2 3 becomes 3 7, then 0 3 1 2 3 0, then 0 0 for its end.
void codeRow(const unsigned char* row, int pixels, bool nibbles, ByteWriter& out)
{
    const int longestRun = 255, longestStretch = 254;
    const auto isPair = [&](int x) { return x + 1 < pixels && row[x] == row[x + 1]; };
    for (int x = 0, count; x < pixels; x += count) {
        count = 1;
        if (isPair(x)) {
            while (count < longestRun && isPair(x + count - 1))
                ++count;
            out.u8(count);
            // Multiplying by 17 copies the 4-bit value into both halves, so 5 becomes 0x55.
            out.u8(nibbles ? row[x] * 17 : row[x]);
        } else {
            // A stretch ends in front of the next pair, which the following round codes as a run.
            while (count < longestStretch && x + count < pixels && !isPair(x + count))
                ++count;
            if (nibbles && count > 2)
                count &= ~1;  // some programs lose the last pixel of an odd stretch
            codeStretch(row + x, count, nibbles, out);
        }
    }
    out.u8(0);
    out.u8(EndOfRow);
}

short writeCoded(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info)
{
    const bool nibbles = info.BitsPerPlane == 4;
    const short stop = tvkWriteCodedRows(
        stream, context, info,
        [=](const unsigned char* row, int size, ByteWriter& out) { codeRow(row, size, nibbles, out); });
    // The end mark follows the last row's own mark. It has to be written before writeFileSize
    // measures the file.
    ByteWriter end;
    end.u8(0);
    end.u8(EndOfPicture);
    end.writeTo(stream);
    return stop;
}

short writeBmp(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    describe(*context, &info);
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    // The order is fixed: the head states where the pixels begin, so they must follow it directly,
    // and the size can only be filled in after them.
    writeHead(stream, *context, info);
    const short result = isCoded(*context, info.BitsPerPlane) ? writeCoded(stream, context, info)
                                                              : WriteUncompressedData(stream, context, info);
    writeFileSize(stream);
    return result;
}

// Words of 5, 6 and 5 bits. They have no alpha: what shines through is white.
void packWords(const unsigned char* row, int size, int pixelBytes, ByteWriter& out)
{
    const size_t begin = out.size();
    for (const unsigned char* pixel = row; pixel < row + size; pixel += pixelBytes) {
        int levels[3];
        // Blends with white: an alpha of 0 gives 255 and one of 255 leaves the level alone. A
        // level of 100 with an alpha of 128 becomes 255 - 77 = 178.
        for (int c = 0; c < 3; ++c)
            levels[c] = pixelBytes == 4 ? 255 - (255 - pixel[c]) * pixel[3] / 255 : pixel[c];
        out.le16(levels[0] >> 3 << 11 | levels[1] >> 2 << 5 | levels[2] >> 3);
    }
    // Pads this row alone, counting from begin because out may already hold other bytes. Three
    // pixels take 6 bytes and get 2 more.
    out.fill(0, (begin - out.size()) & 3);
}

short writeBmp565(_tvk_iostream_* stream, _sv_fileio* context)
{
    const int pixelBytes = context->BitsPerPixel / 8;
    _sv_info info;
    SaveInfoInit(&info);
    info.Origin = OriginBottom;
    // info describes the rows that packWords receives, with 3 or 4 bytes per pixel. The 16 bits of
    // the file appear only in the header below.
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    info.BytesPerPlane = context->Width * pixelBytes;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    ByteWriter head;
    // The three masks lie between header and pixels, which puts the pixels at byte 66. From that,
    // readMasks concludes that there are three masks and no fourth.
    putFileHeader(head, windowsHeaderSize + 12);
    tvkPutBitmapHeader(head, headerOf(*context, 16, BitFields));
    for (const uint32_t mask : {0xF800, 0x7E0, 0x1F})
        head.le32(mask);
    head.writeTo(stream);
    const short result = tvkWriteCodedRows(
        stream, context, info,
        [=](const unsigned char* row, int size, ByteWriter& out) { packWords(row, size, pixelBytes, out); });
    writeFileSize(stream);
    return result;
}

}  // namespace

// Writes the 40 bytes that the first field announces, without the file header in front. The fields
// must keep their order and widths, on which readHeader depends.
void tvkPutBitmapHeader(ByteWriter& out, const BitmapHeader& h)
{
    out.le32(windowsHeaderSize);
    out.le32(uint32_t(h.width));
    out.le32(uint32_t(h.height));
    out.le16(1);
    out.le16(h.bits);
    out.le32(uint32_t(h.compression));
    out.le32(uint32_t(h.imageBytes));
    out.le32(uint32_t(h.xPerMetre));
    out.le32(uint32_t(h.yPerMetre));
    out.le32(0);  // all colours are used
    out.le32(0);  // and important
}

// Turns entries of red, green and blue into the file's reverse order. The fourth byte must agree
// with the header: readPalette expects it for every size but 12.
void tvkPutBitmapColours(ByteWriter& out, const unsigned char* palette, int count, bool padded)
{
    for (int i = 0; i < count; ++i, palette += 3) {
        out.u8(palette[2]);
        out.u8(palette[1]);
        out.u8(palette[0]);
        if (padded)
            out.u8(0);
    }
}

// Loads a bitmap that starts at base within the file; the offsets in its header count from there.
// A null description lets describe() choose the name by the kind of header.
short LoadBmpData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int64_t base)
{
    ByteReader head(stream, 2048);  // with masks and colours
    const bool named = head.u8() == 'B' && head.u8() == 'M';
    const Header h = readHeader(head);
    if (!named || head.cut() || !isBitmap(h))
        return tvkNotRecognised;
    if (h.width == 0 || h.height == 0)
        return tvkDecline(context, "Windows Bitmap : Bad picture's size !");

    _ld_info info;
    describe(h, description, &info);
    if (h.isDxt())
        return readDxt(stream, context, base, h, &info);
    // The paths below, masked, uncompressed and run-length coded, all read on from this position.
    // Blocks have left already, as readDxt seeks for itself.
    fseeko(stream->File, base + h.pixelsAt, SEEK_SET);
    // With 24 bits the masks are not consulted, and the order set by describe() stays. Masks that
    // findFlags knows take the ordinary path with its flags.
    if (h.compression == BitFields && h.bits != 24) {
        const Masks masks = readMasks(head, h);
        if (!findFlags(masks, h.bits, &info.Flags))
            return readMasked(stream, context, h, masks, &info);
    }
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    // Zeroed because readPalette may fill fewer entries than the pixels refer to; the rest are
    // then black.
    unsigned char palette[3 * 256] = {};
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

short SaveBmp(const char* path, _sv_fileio* context)
{
    // The OS/2 header stores its sides in 16 bits, so larger ones are refused before the file is
    // written.
    if (context->Params.Os2Header && std::max(context->Width, context->Height) > UINT16_MAX)
        return tvkWrongType;
    return tvkWriteFile(path, context, writeBmp);
}

void BmpGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey, tvkTypePalette, tvkTypeBit});
}

short SaveBmp565(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeBmp565);
}

void Bmp565GetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes});
}

// Several rows share LoadBmp, which tells the variants apart by their headers. The RGB565 row only
// saves; its files are read through the others.
extern const FormatRows bmpFormats = {
    {"bmp", "Windows Bitmap", "bmp,rle,vga,rl4,rl8,sys", LoadBmp, SaveBmp, BmpGetFormat, ByContent},
    {"bmp565", "Windows Bitmap RGB565", "bmp", nullptr, SaveBmp565, Bmp565GetFormat},
    {"os2", "OS/2 Bitmap", "bmp,bga", LoadBmp},
    {"dib", "Windows DIB", "dib", LoadBmp},
};
