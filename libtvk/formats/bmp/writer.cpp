// Writes bitmaps, the bottom row first.
#include <algorithm>

#include "libtvk/formats/bmp/layout.h"

namespace {

// Needs 4 or 8 bits and a header with a compression field, which the OS/2 one lacks. describe,
// writeHead and writeBmp all ask here, so that row layout, header and coder agree.
bool isCoded(const _sv_fileio& context, int bits)
{
    return context.Params.Compression && !context.Params.Os2Header && (bits == 4 || bits == 8);
}

void describe(const _sv_fileio& context, _sv_info* info)
{
    const bool fewColours = context.ColorUsed <= 16;
    SaveInfoInit(info);
    info->Origin = OriginBottom;
    info->BitsPerPlane = int16_t(context.BitsPerPixel == 8 && fewColours ? 4 : context.BitsPerPixel);
    info->BytesPerPlane = tvkPaddedBytes(context.Width, info->BitsPerPlane, 4);
    if (context.Type == tvkTrueColourTypes) {
        info->Flags = context.BitsPerPixel == 24 ? FlagBgr : FlagBgra;
        return;
    }
    info->PaletteKind = PaletteRgb;
    info->PaletteBits = 8;
    if (isCoded(context, info->BitsPerPlane)) {
        info->Flags = FlagBytePerPixel;
        info->BytesPerPlane = 0;
    }
}

// `restOfHead` counts the bytes between this header and the pixels: a 40-byte header and 256
// padded colours give an offset of 14 + 40 + 1024 = 1078. The size stays 0 until writeFileSize.
void putFileHeader(ByteWriter& out, size_t restOfHead)
{
    out.put("BM", 2);
    out.le32(0);  // the file's size
    out.le32(0);
    out.le32(uint32_t(fileHeaderSize + restOfHead));
}

// Must be called last, with the stream at the end of the file, as its position is taken for the
// size. Offset 2 is just past the letters BM.
void writeFileSize(_tvk_iostream_* stream)
{
    const off_t size = ftello(stream->File);
    fseeko(stream->File, 2, SEEK_SET);
    tvkStreamWriteLongLsbf(uint32_t(size), stream);
}

// The resolution is cut, not rounded: 72 dpi become 2834 pixels per metre, which the reader's
// dpiOf still rounds to 72.
BitmapHeader headerOf(const _sv_fileio& context, int bits, uint32_t compression)
{
    return {context.Width,
            context.Height,
            bits,
            int(compression),
            0,
            int(context.Xdpi / metresPerInch),
            int(context.Ydpi / metresPerInch)};
}

// In a plain header the fourth byte of a pixel has no meaning, and many programs ignore it.
void putHeadWithAlpha(const _sv_fileio& context, ByteWriter& out)
{
    BitmapHeader header = headerOf(context, 32, BitFields);
    header.size = maskedHeaderSize;
    putFileHeader(out, maskedHeaderSize);
    // Taken after the file header, so that the final fill completes exactly 108 bytes: 40 of
    // fields, 16 of masks and 4 of colour space leave 48 zeroes.
    const size_t begin = out.size();
    tvkPutBitmapHeader(out, header);
    for (const uint32_t mask : {0xFF0000u, 0xFF00u, 0xFFu, 0xFF000000u})
        out.le32(mask);
    out.put("BGRs", 4);  // sRGB
    out.fill(0, maskedHeaderSize - (out.size() - begin));
}

void writeHead(_tvk_iostream_* stream, const _sv_fileio& context, const _sv_info& info)
{
    const int bits = info.BitsPerPlane, colours = info.Palette ? 1 << bits : 0;
    ByteWriter out;
    if (context.Params.Os2Header) {
        putFileHeader(out, os2HeaderSize + size_t(colours) * 3);
        out.le32(os2HeaderSize);
        out.le16(context.Width);
        out.le16(context.Height);
        out.le16(1);
        // Pixels of 32 bits lose their alpha in writeWithoutAlpha, so the header says 24.
        out.le16(std::min(bits, 24));
        tvkPutBitmapColours(out, info.Palette, colours, false);
    } else if (bits == 32) {
        putHeadWithAlpha(context, out);
    } else {
        putFileHeader(out, windowsHeaderSize + size_t(colours) * 4);
        const uint32_t compression = !isCoded(context, bits) ? Plain : bits == 8 ? Rle8 : Rle4;
        tvkPutBitmapHeader(out, headerOf(context, bits, compression));
        tvkPutBitmapColours(out, info.Palette, colours, true);
    }
    out.writeTo(stream);
}

void putHalves(const unsigned char* pixels, int count, ByteWriter& out)
{
    // An odd count leaves the last low nibble 0: pixels 1, 2, 3 become 0x12, 0x30.
    for (int i = 0; i < count; i += 2)
        out.u8(pixels[i] << 4 | (i + 1 < count ? pixels[i + 1] : 0));
}

// Codes a stretch, the literal pixels between two runs. Three or more use absolute mode: a count of 0, the
// length, and the pixels padded to an even number of bytes.
void codeStretch(const unsigned char* pixels, int count, bool halves, ByteWriter& out)
{
    // Lengths of 1 and 2 after a zero would be read as EndOfPicture and Jump, so such stretches
    // are written as runs below.
    if (count > 2) {
        const size_t begin = out.size();
        out.u8(0);
        out.u8(count);
        if (halves)
            putHalves(pixels, count, out);
        else
            out.put(pixels, size_t(count));
        out.fill(0, (out.size() - begin) & 1);
        return;
    }
    // An RLE4 run alternates between two nibbles, so pixels 1, 2 fit into one pair, 02 12. RLE8
    // needs a run of 1 for each pixel.
    const int together = halves ? count : 1;
    for (int i = 0; i < count; i += together) {
        out.u8(together);
        if (halves)
            putHalves(pixels, count, out);
        else
            out.u8(pixels[i]);
    }
}

// Counts the leading pixels that equal their successor or, if not `equal`, differ from it. Eight are compared
// at once: in dithered pictures, runs and stretches are too short for the branch predictor.
template <bool equal>
int countNeighbours(const unsigned char* pixels, int size)
{
    const uint64_t ones = 0x0101010101010101;
    int count = 0;
    // Reads up to pixels[count + 8], so that index has to stay below size.
    for (; count + 8 < size; count += 8) {
        uint64_t these, next;
        memcpy(&these, pixels + count, 8);
        memcpy(&next, pixels + count + 1, 8);
        const uint64_t changes = these ^ next;
        // A zero byte in `changes` marks an equal pair. A run ends at the first nonzero byte, a
        // stretch at the first zero byte, whose top bit the subtraction sets. False marks appear
        // only above a true one, and the lowest is used, which in little-endian order is the
        // earliest pixel. For 5 5 5 7 the lowest bit is 17, and 17 / 8 = 2 pairs are equal.
        if (const uint64_t ends = equal ? changes : (changes - ones) & ~changes & ones << 7)
            return count + __builtin_ctzll(ends) / 8;
    }
    while (count + 1 < size && (pixels[count] == pixels[count + 1]) == equal)
        ++count;
    return count;
}

void codeRow(const unsigned char* row, int size, bool halves, ByteWriter& out)
{
    // A count is one byte, hence 255. As 254 is even, a full stretch of 8-bit pixels needs no
    // padding.
    const int longestRun = 255, longestStretch = 254;
    for (int count; size > 0; row += count, size -= count) {
        // Equal pairs plus one make the length of the run: 7 7 7 2 has two pairs and a run of 3.
        count = 1 + countNeighbours<true>(row, std::min(size, longestRun));
        if (count > 1) {
            // The low byte goes first, so the count precedes the value. Times 17 doubles a nibble:
            // three 4-bit pixels of 5 become 03 55.
            out.le16(count | (halves ? *row * 17 : *row) << 8);
            continue;
        }
        const int most = std::min(size, longestStretch);
        count = countNeighbours<false>(row, most);
        // If all neighbours differ, the last pixel is still missing: 1 2 3 counts 2 and becomes 3.
        // A single remaining pixel goes from 0 to 1, without which the loop would not advance.
        count += count + 1 == most;  // no run begins at the last pixel
        if (halves && count > 2)
            count -= count & 1;  // some programs lose the last pixel of an odd stretch
        codeStretch(row, count, halves, out);
    }
    out.u8(0);
    out.u8(EndOfRow);
}

short writeCoded(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info)
{
    const bool halves = info.BitsPerPlane == 4;
    const short stop = tvkWriteCodedRows(
        stream, context, info,
        [=](const unsigned char* row, int size, ByteWriter& out) { codeRow(row, size, halves, out); });
    ByteWriter end;
    end.u8(0);
    end.u8(EndOfPicture);
    end.writeTo(stream);
    return stop;
}

// Colour levels in the order of the pixel's bytes: blue first in writeWithoutAlpha, red first in
// packWords.
struct Levels {
    int first, second, third;
};

// For files without alpha, where transparent pixels lie over white.
Levels overWhite(const unsigned char* pixel, _sv_fileio* context)
{
    // Alpha 255 keeps the level and 0 gives white. Level 100 at alpha 51 becomes 255 - 155 * 51 /
    // 255 = 224.
    const auto level = [pixel](int channel) { return 255 - (255 - pixel[channel]) * pixel[3] / 255; };
    if (pixel[3] < 255)
        context->Lost |= tvkPartTransparency;
    return {level(0), level(1), level(2)};
}

short writeWithoutAlpha(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info)
{
    return tvkWriteCodedRows(stream, context, info, [=](const unsigned char* row, int size, ByteWriter& out) {
        const size_t begin = out.size();
        for (const unsigned char* pixel = row; pixel < row + size; pixel += 4) {
            const Levels levels = overWhite(pixel, context);
            out.u8(levels.first);
            out.u8(levels.second);
            out.u8(levels.third);
        }
        // The unsigned difference modulo 4 is what is missing to a multiple of four: 5 pixels make
        // 15 bytes and get 1 more.
        out.fill(0, (begin - out.size()) & 3);
    });
}

// The order is fixed: the row layout must be accepted before anything is written, and the size is
// patched last because it needs the final position.
short writeBmp(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    describe(*context, &info);
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    writeHead(stream, *context, info);
    const bool dropsAlpha = context->Params.Os2Header && info.BitsPerPlane == 32;
    const auto write = dropsAlpha                             ? writeWithoutAlpha
                       : isCoded(*context, info.BitsPerPlane) ? writeCoded
                                                              : WriteUncompressedData;
    const short result = write(stream, context, info);
    writeFileSize(stream);
    return result;
}

// Packs pixels as RGB565.
void packWords(const unsigned char* row, int size, _sv_fileio* context, ByteWriter& out)
{
    const size_t begin = out.size();
    const int pixelBytes = context->BitsPerPixel / 8;
    for (const unsigned char* pixel = row; pixel < row + size; pixel += pixelBytes) {
        const Levels levels =
            pixelBytes == 4 ? overWhite(pixel, context) : Levels{pixel[0], pixel[1], pixel[2]};
        // Keeps the top 5, 6 and 5 bits: 255, 128, 0 become 31 << 11 | 32 << 5 | 0 = 0xFC00.
        out.le16(levels.first >> 3 << 11 | levels.second >> 2 << 5 | levels.third >> 3);
    }
    out.fill(0, (begin - out.size()) & 3);
}

short writeBmp565(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    info.Origin = OriginBottom;
    // Rows arrive in the picture's own depth; packWords reduces them to the 16 bits that the
    // header states.
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    ByteWriter head;
    // The three masks push the pixels to 14 + 40 + 12 = 66, the least offset at which the reader's
    // readMasks uses them.
    putFileHeader(head, windowsHeaderSize + 12);
    tvkPutBitmapHeader(head, headerOf(*context, 16, BitFields));
    for (const uint32_t mask : {0xF800, 0x7E0, 0x1F})
        head.le32(mask);
    head.writeTo(stream);
    const short result = tvkWriteCodedRows(
        stream, context, info,
        [=](const unsigned char* row, int size, ByteWriter& out) { packWords(row, size, context, out); });
    writeFileSize(stream);
    return result;
}

}  // namespace

// Writes 40 bytes whatever h.size says; a caller that announces a longer header has to add the
// rest, as putHeadWithAlpha does.
void tvkPutBitmapHeader(ByteWriter& out, const BitmapHeader& h)
{
    out.le32(uint32_t(h.size));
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

short SaveBmp(const char* path, _sv_fileio* context)
{
    // The OS/2 header stores each side in 16 bits, so longer ones are refused before any writing
    // starts.
    if (context->Params.Os2Header && std::max(context->Width, context->Height) > UINT16_MAX)
        return tvkWrongSize;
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

// packWords needs three or four bytes per pixel, so grey and palette pictures are not accepted.
void Bmp565GetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes});
}
