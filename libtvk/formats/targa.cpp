// Truevision Targa. There is no signature; files are recognised by plausible numbers in the header. Runs may
// cross the end of a row; the colour map may begin at any index.
#include "libtvk/formats/targa.h"

#include <algorithm>
#include <cstdio>

#include "libtvk/core/module.h"
#include "libtvk/core/oneof.h"
#include "libtvk/core/rows/bombs.h"

namespace {

enum ImageType { Mapped = 1, TrueColour = 2, Grey = 3, Coded = 8 };  // Coded is added to the others
// AlphaBits is a count, kept in the low bits of the descriptor; the other two are single flags.
enum Descriptor { AlphaBits = 8, FromRight = 0x10, FromTop = 0x20 };

struct Header {
    int idLength, mapType, type;
    int firstEntry, entries, entryBits;
    int width, height, depth, descriptor;

    // Types 9, 10 and 11 become 1, 2 and 3, so coded files share the tests of their plain kinds.
    int kind() const { return type & ~Coded; }
    int entryBytes() const { return (entryBits + 7) / 8; }
    int pixelBytes() const { return (depth + 7) / 8; }
};

Header readHeader(ByteReader& in)
{
    Header h;
    h.idLength = in.u8();
    h.mapType = in.u8();
    h.type = in.u8();
    h.firstEntry = in.le16();
    h.entries = in.le16();
    h.entryBits = in.u8();
    // A Mapped picture that gives a size for its entries keeps its map even if mapType is 0.
    // Otherwise the count must become 0, because LoadTargaData works out the bytes of the map from
    // it.
    if (!h.mapType && (h.kind() != Mapped || !h.entryBits))
        h.entries = 0;
    in.skip(4);  // place on the screen
    h.width = in.le16();
    h.height = in.le16();
    h.depth = in.u8();
    h.descriptor = in.u8();
    return h;
}

bool isTarga(const Header& h)
{
    // kind() drops only the Coded bit, so a type of 33 is refused just like 0.
    if (h.mapType > 1 || h.kind() < Mapped || h.kind() > Grey)
        return false;
    if (!tvkIsOneOf(h.entryBits, {0, 8, 15, 16, 24, 32}) || !tvkIsOneOf(h.depth, {1, 8, 15, 16, 24, 32}))
        return false;
    return !h.mapType || (h.entryBits && h.entries && h.entries <= 256 && h.entries >= h.firstEntry);
}

void describe(const Header& h, const char* description, _ld_info* info)
{
    LoadInfoInit(info);
    info->Origin =
        int16_t((h.descriptor & FromTop ? 0 : OriginBottom) | (h.descriptor & FromRight ? OriginRight : 0));
    info->Width = h.width;
    info->Height = h.height;
    // Pixels of 16 bits hold five bits for each colour; the remaining bit is not counted.
    info->BitsPerPlane = int16_t(h.depth == 16 ? 15 : h.depth);
    // Grey of 16 bits is two components of 8 bits, so this replaces the 15 set above.
    if (h.kind() == Grey && h.depth == 16) {
        info->BitsPerPlane = 8;
        info->ComponentsPerPixel = 2;
    } else if (h.depth == 24) {
        info->Flags = FlagBgr;
    } else if (h.depth == 32) {
        info->Flags = FlagBgra | FlagAlphaIfUsed;  // old programs leave the fourth byte at 0
    }
    info->Compression = h.type & Coded ? CompressionRle : CompressionNone;
    snprintf(info->Description, sizeof info->Description, "Truevision TARGA (Type %d)", h.type);
    if (description)
        tvkSetText(info->Description, description);
}

// Each colour is B,G,R and alpha.
void readColourMap(ByteReader& in, const Header& h, unsigned char* palette)
{
    // The palette has room for 256 colours: a map of 200 that begins at 100 fills only 100 to 255.
    const int end = std::min(h.firstEntry + h.entries, 256);
    for (int i = h.firstEntry; i < end; ++i) {
        unsigned char* const colour = palette + 4 * i;
        if (h.entryBits == 8) {
            memset(colour, in.u8(), 3);
        } else if (h.entryBits < 24) {
            // The lowest five bits are blue, so counting c upwards gives the palette's order. 31
            // becomes 255, and 16 becomes 131.
            const int word = in.le16();
            for (int c = 0; c < 3; ++c)
                colour[c] = (unsigned char)((word >> 5 * c & 31) * 255 / 31);
        } else {
            in.copy(colour, size_t(h.entryBytes()));
        }
    }
    // Colours that the file lacks are no sign of transparency.
    const unsigned char alpha = palette[4 * std::min(h.firstEntry, 255) + 3];
    // If the map holds colours 16 to 47, all others get the alpha of colour 16. The index above is
    // held to 255 because firstEntry can be as large as 65535.
    for (int i = 0; i < 256; ++i)
        if (i < h.firstEntry || i >= end)
            palette[4 * i + 3] = alpha;
}

void readPackets(ByteReader& in, RowFeeder& rows, size_t pixelBytes)
{
    while (!rows.done() && !in.cut()) {
        // The low seven bits are the number of pixels less one: 0x03 is followed by four pixels,
        // 0x83 by one pixel that is repeated four times.
        const int head = in.u8();
        const size_t count = size_t(head & 127) + 1;
        if (head < 128)
            rows.put(in, count * pixelBytes);
        else if (const uint8_t* pixel = in.take(pixelBytes))
            rows.repeat(pixel, pixelBytes, count);
    }
}

int typeOf(const _sv_fileio& context)
{
    // Returning here also leaves out Coded, so writeTarga stores these pictures uncompressed even
    // if compression was asked for.
    if (context.Type == tvkTypeBit)
        return Grey;  // other programs refuse the depth of 1
    const int kind = context.Type == tvkTypePalette ? Mapped
                     : context.Type == tvkTypeGrey  ? Grey
                                                    : TrueColour;
    return context.Params.Compression ? kind | Coded : kind;
}

void describe(const _sv_fileio& context, _sv_info* info)
{
    SaveInfoInit(info);
    info->Origin = context.Params.TgaBottomUp ? OriginBottom : 0;
    // Pixels of fewer than 8 bits are announced as whole bytes, which codeRow needs, too.
    info->BitsPerPlane = int16_t(std::max(context.BitsPerPixel, 8));
    if (context.Type == tvkTrueColourTypes)
        info->Flags = context.BitsPerPixel == 24 ? FlagBgr : FlagBgra;
    info->PaletteKind = context.Type == tvkTypePalette ? PaletteBgr : 0;
    info->PaletteBits = 8;
}

void writeHeader(_tvk_iostream_* stream, const _sv_fileio& context, const _sv_info& info)
{
    // The final zero is counted, and the sum must fit into one byte, so a comment may have 254
    // characters at most.
    const size_t idLength = context.Comment ? strlen(context.Comment) + 1 : 0;
    const int entries = info.Palette ? 256 : 0;
    ByteWriter head;
    head.u8(int(idLength));
    head.u8(entries ? 1 : 0);
    head.u8(typeOf(context));
    head.le16(0);
    head.le16(entries);
    head.u8(entries ? 24 : 0);
    head.le32(0);  // place on the screen
    head.le16(context.Width);
    head.le16(context.Height);
    head.u8(info.BitsPerPlane);
    // Rows go from the top unless an origin was set, for which the flag stays clear.
    head.u8((info.Origin ? 0 : FromTop) | (info.BitsPerPlane == 32 ? AlphaBits : 0));
    // The comment and then the map follow the 18 bytes of the header, in the order in which
    // LoadTargaData reads them.
    head.put(context.Comment, idLength);
    head.put(info.Palette, size_t(entries) * 3);
    head.writeTo(stream);
}

// Runs of equal pixels, and between them stretches without equal neighbours.
template <int pixelBytes>
void codeRow(const unsigned char* row, int size, ByteWriter& out)
{
    // Heads of stretches go from 0 to 126 and those of runs from 129 to 255. Each row is coded by
    // itself, so no packet crosses its end.
    const int pixels = size / pixelBytes, longestRun = 128, longestStretch = 127;
    const auto at = [&](int x) { return row + ptrdiff_t(x) * pixelBytes; };
    // The last pixel is never a pair, which keeps the comparison inside the row.
    const auto isPair = [&](int x) {
        return x + 1 < pixels && !memcmp(at(x), at(x + 1), size_t(pixelBytes));
    };
    for (int x = 0, count; x < pixels; x += count) {
        count = 1;
        if (isPair(x)) {
            // The run grows while its last pixel equals the next one: A A A B gives the head 130
            // and a single A.
            while (count < longestRun && isPair(x + count - 1))
                ++count;
            out.u8(127 + count);
            out.put(at(x), size_t(pixelBytes));
        } else {
            // A stretch ends before the first pixel of a pair: A B C C gives the head 1 with A B,
            // then a run of C.
            while (count < longestStretch && x + count < pixels && !isPair(x + count))
                ++count;
            out.u8(count - 1);
            out.put(at(x), size_t(count) * pixelBytes);
        }
    }
}

short writeTarga(_tvk_iostream_* stream, _sv_fileio* context)
{
    tvkLeaveOutLongComment(context);
    _sv_info info;
    describe(*context, &info);
    // A refusal comes before the header, so nothing has been written by then. The header needs the
    // palette in info, so it can't be written earlier.
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    writeHeader(stream, *context, info);
    if (!(typeOf(*context) & Coded))
        return WriteUncompressedData(stream, context, info);
    const int pixelBytes = info.BitsPerPlane / 8;
    return tvkWriteCodedRows(stream, context, info,
                             pixelBytes == 1   ? codeRow<1>
                             : pixelBytes == 3 ? codeRow<3>
                                               : codeRow<4>);
}

}  // namespace

short LoadTargaData(_tvk_iostream_* stream, _ld_fileio* context, const char* description)
{
    ByteReader head(stream, 18);
    const Header h = readHeader(head);
    // Other formats may still be tried after this result, so the context is left untouched until
    // here.
    if (head.cut() || !isTarga(h))
        return tvkNotRecognised;

    // The comment lies between header and map and must be read first, or the map would begin at
    // the wrong byte.
    AddCommentFromStream(stream, context, h.idLength);
    unsigned char palette[4 * 256] = {};
    ByteReader map(stream, size_t(h.entries) * h.entryBytes());
    // Pictures of true colour may have a map as well. It is read to get past it, but only Mapped
    // pictures use it below.
    readColourMap(map, h, palette);

    _ld_info info;
    describe(h, description, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    RowFeeder rows(context, info);
    // A Mapped picture without entries passes isTarga if mapType is 0; it gets no palette here
    // rather than 256 black colours.
    if (h.kind() == Mapped && h.entries > 0)
        rows.setPalette(PaletteBgra, 8, palette);
    if (!(h.type & Coded))
        return ReadUncompressedData(stream, context, &info);
    ByteReader in(stream);
    readPackets(in, rows, size_t(h.pixelBytes()));
    return rows.result();
}

short LoadTarga(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadTargaData(stream, context, nullptr);
}

short SaveTarga(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeTarga);
}

// typeOf takes whatever it doesn't know for TrueColour, so a type added here needs a case there.
void TargaGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey, tvkTypePalette, tvkTypeBit});
}

// Sides are limited by the 16-bit fields of the header. The last two rows only read, with the same
// loader as the first.
extern const FormatRows targaFormats = {
    formatRow("tga", "Truevision Targa", "tga,targa,pix,bpx,ivb")
        .reads(refusingBombs(LoadTarga))
        .writes(SaveTarga, TargaGetFormat)
        .holdsSidesUpTo(UINT16_MAX)
        .holds(tvkPartComment),
    formatRow("icb", "Image Capture Board", "icb").reads(refusingBombs(LoadTarga)),
    formatRow("vda", "Video Display Adapter", "vda").reads(refusingBombs(LoadTarga)),
};
