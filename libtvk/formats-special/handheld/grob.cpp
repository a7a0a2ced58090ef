// Graphic objects of HP calculators, binary or text. All data are counted in nibbles, least significant
// first. Grey pictures are planes stacked into one tall object, the most significant on top; those of the
// OpenFire library have 2 or 4 bits per pixel instead.
#include <algorithm>
#include <string>

#include "libtvk/core/asciitext.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats-special/handheld/darkbits.h"
#include "libtvk/formats-special/shared/pixelorder.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Sizes and the prolog are fields of five nibbles, so 1048575 is the largest size that can be
// stored. The prolog appears in a file as the bytes 1E 2B and the low nibble of the next byte.
const int numberBits = 20, largestNumber = (1 << numberBits) - 1;
const uint32_t prolog = 0x02B1E;

// The defaults describe the text form. readBinaryHeader replaces description and isText once all
// its checks have passed, so a failed attempt leaves them right for readTextHeader.
struct Header {
    std::string description = "HP Grob Bitmap file";
    bool isText = true;
    int width = 0, height = 0;
};

bool readBinaryHeader(ByteReader& head, Header& h)
{
    const bool isApplet = head.accept("HP38Bin") || head.accept("HP39Bin");
    if (!isApplet && !head.accept("HPHP48-") && !head.accept("HPHP49-"))
        return false;
    const char revision = char(head.u8());
    // The model digits follow "HP" in the applet form and "HPHP" in the other, hence offset 2 or
    // 4.
    const int model = readDecimalField(head.at(isApplet ? 2 : 4), 2);
    if (isApplet && head.at(8).u8() != 2)
        return false;
    // Four numbers of 20 bits follow: prolog, object size, height and width, with height before
    // width. The object size is passed over.
    LsbBitReader numbers(head.at(isApplet ? 11 : 8));
    if (numbers.get(numberBits) != prolog)
        return false;
    numbers.skip(numberBits);
    h.height = int(numbers.get(numberBits));
    h.width = int(numbers.get(numberBits));
    h.description = "HP-" + std::to_string(model) + " Grob (Rev " + revision + ") Bitmap file";
    h.isText = false;
    // The four numbers fill 80 bits, so the pixels begin 10 bytes on, at byte 18, or at byte 21 in
    // the applet form.
    head.skip(10);
    return head.left() > 0;
}

bool readTextHeader(ByteReader& head, Header& h)
{
    // The settings line is optional, but if present it must have 1 to 20 characters and end in a
    // semicolon.
    if (head.accept("%%HP:")) {
        const std::string_view settings = readLine(head);
        if (settings.empty() || settings.size() > 20 || settings.back() != ';')
            return false;
    }
    if (!head.accept("GROB "))
        return false;
    // The text form gives width before height, the reverse of the binary one.
    h.width = readDecimal(head).value_or(0);
    h.height = readDecimal(head).value_or(0);
    const size_t end = head.position();
    skipWhiteSpace(head);
    // White space is required behind the height, since pixel digits could otherwise be read as
    // part of that number. The reader is left at the first pixel digit.
    return head.position() > end;
}

// Returns a byte of pixels, with the leftmost pixel in the highest bits.
uint8_t readPixels(ByteReader& in, bool isText, int bits)
{
    if (!isText)
        return mirrorPixels(in.u8(), bits);
    const int first = hexValue(in.u8()), second = hexValue(in.u8());
    if (first < 0 || second < 0) {
        in.giveUp();
        return 0;
    }
    // The first digit holds the left pixels, and in one-bit pictures its lowest bit is the
    // leftmost. The digits "12" make 0x21, which reversed is 0x84, or 1000 0100. With 2 or 4 bits
    // per pixel the digits already have the wanted order and give 0x12.
    return bits == 1 ? BitRevTable[second << 4 | first] : uint8_t(first << 4 | second);
}

short LoadGrobData(_tvk_iostream_* stream, _ld_fileio* context, bool isOpenFire)
{
    ByteReader head(stream, 128);
    Header h;
    // The failed binary attempt may have moved the reader, so the text attempt goes back to byte
    // 0.
    if (!readBinaryHeader(head, h) && !readTextHeader(head.at(0), h))
        return tvkNotRecognised;
    const int stacked = context->Params.GrobBpp;
    // The file does not tell how many planes are stacked, so the number comes from the GrobBpp
    // parameter. It is used if it divides the height: with 4, a height of 256 gives 4 planes of 64
    // rows, while 250 is read as one plane of 250 rows.
    const int planes = !isOpenFire && stacked >= 1 && stacked <= 6 && h.height % stacked == 0 ? stacked : 1;
    // MyStricmp returns 0 for equal strings, so the extension gro2 means 2 bits and any other 4.
    // The header's width counts bits, which is why it is divided by this below.
    const int bits = !isOpenFire ? 1 : MyStricmp(tvkExtensionOf(stream->Path), "gro2") ? 4 : 2;
    Raster raster(h.description.c_str(), h.width / bits, h.height / planes, bits, planes);
    raster.invert();
    return readWholePicture(
        stream, context, raster, int64_t(head.position()), [&](ByteReader& in, ByteSink& picture) {
            for (int y = 0; y < h.height && !in.cut(); ++y) {
                // The file holds plane after plane, but the picture wants the planes of a row side
                // by side, the most significant last. With 4 planes of 64 rows, file row 70 is row
                // 6 of the second plane and goes to place 6 * 4 + 4 - 1 - 1 = 26.
                const int64_t place = int64_t(y % raster.Height) * planes + planes - 1 - y / raster.Height;
                std::generate_n(picture.data() + place * raster.BytesPerPlane, raster.BytesPerPlane,
                                [&] { return readPixels(in, h.isText, bits); });
            }
            return true;
        });
}

short LoadGrob(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadGrobData(stream, context, false);
}

short LoadGrobOF(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadGrobData(stream, context, true);
}

// Sixteen levels in a string object. Rows of an odd width end in the middle of a byte.
short LoadGR16(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 22);
    // The low nibble of byte 10 is the fifth nibble of the prolog; the signature in the format row
    // covers the first four. Five nibbles lie between it and the "GR16" at byte 13.
    if (head.at(10).u8() & 15 || !head.at(13).accept("GR16"))
        return tvkNotRecognised;
    // Height and width take 40 bits from byte 17 on, so the pixels start at byte 22.
    LsbBitReader numbers(head);
    const uint32_t height = numbers.get(numberBits), width = numbers.get(numberBits);
    Raster raster("GRS 16", width, height, 4, 1, FlagBytePerPixel);
    raster.invert();
    const ByteReader data = pixelData(stream, context, 22);
    // One reader serves all rows, because a row of width 5 takes 20 bits and the next one starts
    // in the middle of a byte. The rows therefore have to be made in order.
    LsbBitReader nibbles(data);
    return makeRows(stream, context, raster, [&](int, uint8_t* row) {
        std::generate_n(row, width, [&] { return uint8_t(nibbles.get(4)); });
        return !nibbles.cut();
    });
}

// A grey picture gets at least two planes, even if it uses just two colours.
int planesOf(const _sv_fileio* context)
{
    return context->Type == tvkTypeBit ? 1 : std::max(GetBitsPerColors(context->ColorUsed), 2);
}

// In nibbles, without the prolog.
int64_t objectSize(const _sv_fileio* context)
{
    // The 15 nibbles are the size itself, height and width; each byte of pixels adds two. A
    // picture of 131 x 64 in one plane has 17 bytes per row and gives 15 + 2 * 17 * 64 = 2191.
    return 15 + int64_t(2) * tvkPaddedBytes(context->Width, 1, 1) * context->Height * planesOf(context);
}

void putTwoNumbers(ByteWriter& out, uint32_t first, uint32_t second)
{
    // Two 20-bit numbers share five bytes: the low 12 bits of `second` fill the top of the first
    // four, and its other 8 bits go into the fifth. The prolog and a size of 2191 (0x88F) give 1E
    // 2B F0 88 00. Larger numbers would run into each other, so SaveGrob checks the limits first.
    out.le32(first | second << numberBits);
    out.u8(int(second >> (32 - numberBits)));
}

short writeGrob(_tvk_iostream_* stream, _sv_fileio* context)
{
    const int planes = planesOf(context);
    _sv_info info;
    if (const short stop = startDarkBits(context, info, "HP-48 Grob file", planes))
        return stop;
    ByteWriter out;
    out.put(context->Params.HP49Header ? "HPHP49-E" : "HPHP48-E", 8);
    putTwoNumbers(out, prolog, uint32_t(objectSize(context)));
    putTwoNumbers(out, uint32_t(planes * context->Height), uint32_t(context->Width));
    // Each plane is a pass over the whole picture, fetching every row again and keeping one plane
    // of it. The passes begin with the highest plane, which puts the most significant one on top,
    // as LoadGrobData expects.
    for (int plane = planes - 1; plane >= 0; --plane)
        for (int y = 0; y < context->Height; ++y) {
            if (const short stop = WriteBlock(context, y, 1))
                return stop;
            for (int i = 0; i < info.BytesPerPlane; ++i)
                out.u8(BitRevTable[info.Buffer[plane * info.BytesPerPlane + i]]);
        }
    // The output is gathered in memory and written at the end, so a stop halfway writes nothing to
    // the stream.
    out.writeTo(stream);
    return tvkOk;
}

short SaveGrob(const char* path, _sv_fileio* context)
{
    // The object size also bounds the stacked height, as each row adds at least two nibbles. Width
    // needs a test of its own: 1048576 x 1 has a size of only 262159 but a width that does not fit
    // in 20 bits.
    if (objectSize(context) > largestNumber || context->Width > largestNumber)
        return tvkWrongSize;
    return tvkWriteFile(path, context, writeGrob);
}

void GrobGetFormat(_tvk_savetype* list)
{
    for (const int levels : {64, 32, 16, 8, 4})
        list++->Type = tvkWithMaxColours(tvkTypeGrey, levels);
    acceptOneBit(list);
}

}  // namespace

extern const FormatRows grobFormats = {
    formatRow("g16", "GRS16", "g16").signature("HPHP49-C\x2C\x2A").reads(LoadGR16).byContent(),
    formatRow("grob", "HP-48/49 GROB", "gro,grb").reads(LoadGrob).writes(SaveGrob, GrobGetFormat).byContent(),
    formatRow("of", "HP-49 OpenFire", "gro2,gro4").reads(LoadGrobOF).byContent(),
};
