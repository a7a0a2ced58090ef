// Plain-text picture formats: FaceServer portraits, Andrew Toolkit rasters and PABX backgrounds. Only the
// last can be written.
#include <algorithm>

#include "libtvk/core/asciitext.h"
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

const size_t longestHeader = 1 << 16;

// ---- FaceServer ----

bool isHeaderLine(std::string_view line)
{
    // The format has no signature, so each header line must look like "name: value" in printable
    // ASCII; this is what keeps other files out.
    const auto isText = [](char c) { return c == '\t' || (c >= ' ' && c <= '~'); };
    return line.find(':') != line.npos && std::all_of(line.begin(), line.end(), isText);
}

int nextHexDigit(ByteReader& in)
{
    // Passes over line breaks and anything else that is not a digit. At the end of the data digit
    // stays -1 and the mask turns it into 15, a harmless filler; callers notice the end through
    // the reader.
    int digit = -1;
    while (digit < 0 && !in.cut())
        digit = hexValue(in.u8());
    return digit & 15;
}

// "PicData" gives the stored size, "Image" the intended display size.
short LoadFace(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, longestHeader);
    int width = 0, height = 0;
    // A blank line ends the header. One remaining character still counts as blank.
    for (std::string_view line = readLine(head); line.size() > 1; line = readLine(head)) {
        if (!isHeaderLine(line))
            return tvkNotRecognised;
        ByteReader field(line.data(), line.size());
        // "PicData" wins in either order: it replaces an earlier "Image", and a later "Image" is
        // ignored because the width is already set.
        if (field.accept("PicData:") || (width == 0 && field.accept("Image:"))) {
            width = readDecimal(field).value_or(0);
            height = readDecimal(field).value_or(0);
        }
    }
    if (head.cut())
        return tvkNotRecognised;
    Raster raster("Usenix FaceServer", width, height, 8);
    raster.Origin = OriginBottom;
    return readCodedRows(stream, context, raster, int64_t(head.position()),
                         [](ByteReader& in, ByteSink& row) {
                             while (row.wants(in)) {
                                 // The high digit needs a statement of its own, as C++ does not
                                 // fix which operand of | is evaluated first.
                                 const int high = nextHexDigit(in);
                                 row.put(uint8_t(high << 4 | nextHexDigit(in)));
                             }
                         });
}

// ---- Andrew Toolkit ----

// Bytes in hexadecimal. Punctuation characters repeat the next byte; letters stand for runs of black or
// white.
void decodeAtkRow(ByteReader& in, ByteSink& row)
{
    // high is -1 while no first digit is waiting. It and repeats survive blanks and line breaks,
    // so a byte may be split over two lines.
    int high = -1;
    size_t repeats = 1;
    while (!in.cut() && !(row.full() && in.left() == 0)) {
        // The characters from ':' to '?' follow '9' in ASCII and serve as the digits 10 to 15,
        // besides the usual letters.
        const int c = in.u8(), digit = c >= ':' && c <= '?' ? c - '0' : hexValue(c);
        if (c == '|')
            return;
        if (c <= ' ' || c >= '}')
            continue;
        // A backslash or brace belongs to the surrounding document, so the raster ended too early.
        // In a full row only a few punctuation characters are tolerated before the '|'. c is above
        // a blank here, so strchr cannot match the terminating zero.
        if (c == '\\' || c == '{' || (row.full() && !strchr("@[]^_`", c)))
            return in.giveUp();
        if (digit >= 0 && high < 0) {
            high = digit;
            continue;
        }
        // Letters count from the one before their range: 'G' is one byte of FF and 'Z' twenty, 'g'
        // one byte of 0 and 'z' twenty.
        if (digit >= 0)
            row.fill(uint8_t(high << 4 | digit), repeats);
        else if (c >= 'G' && c <= 'Z')
            row.fill(0xFF, size_t(c - 'F'));
        else if (c >= 'g' && c <= 'z')
            row.fill(0, size_t(c - 'f'));
        high = -1;
        // '!' repeats the next byte twice and '#' four times, being 33 - 31 and 35 - 31. After any
        // other character the count falls back to 1, so it applies to a single byte.
        repeats = c <= '/' ? size_t(c - 31) : 1;
    }
}

short LoadAtk(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 1024);
    // An empty optional compares less than any number, so the last test refuses a missing version
    // as well as one below 2.
    if (!head.accept("\\begindata{raster,") || !readDecimal(head) || !head.accept("}") ||
        readDecimal(head) < 2)
        return tvkNotRecognised;
    for (int i = 0; i < 7; ++i)  // options, scales and the part that is shown
        if (!readDecimal(head))
            return tvkNotRecognised;
    readLine(head);
    skipWhiteSpace(head);
    if (!head.accept("bits") || !readDecimal(head))
        return tvkNotRecognised;
    const int width = readDecimal(head).value_or(0), height = readDecimal(head).value_or(0);
    Raster raster("Andrew Raster object", width, height, 1);
    raster.invert();
    return readCodedRows(stream, context, raster, int64_t(head.position()), decodeAtkRow);
}

// ---- PABX ----

const char pabxName[] = "PABX background";
// The character at position i stands for colour i. There are 65, and PABXGetFormat limits pictures
// to 64 colours, so the index stays inside.
const char PabxAlphabet[] = "`.#abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";

// "#" and four hexadecimal digits per channel, of which the last two are used.
uint32_t readPabxColour(ByteReader& line)
{
    skipWhiteSpace(line);
    line.accept("#");
    uint32_t colour = 0;
    for (int i = 0; i < 12; ++i) {
        // A character that is not a digit counts as 0. "#12ab34cd56ef" gives 0xabcdef.
        const int digit = std::max(hexValue(line.u8()), 0);
        if (i % 4 >= 2)
            colour = colour << 4 | uint32_t(digit);
    }
    return colour;
}

short LoadPABX(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, longestHeader);
    head.skip(3);
    const int width = readDecimal(head).value_or(0), height = readDecimal(head).value_or(0);
    const int count = readDecimal(head).value_or(0);
    readLine(head);
    // With at most 255 colours, an index fits in a byte and the arrays of 256 are large enough.
    if (count < 1 || count > 255)
        return tvkNotRecognised;
    uint32_t colours[256];
    // Characters that the header does not define keep index 0 and show the first colour.
    uint8_t characters[256], indexes[256] = {};
    for (int i = 0; i < count; ++i) {
        const std::string_view text = readLine(head);
        ByteReader line(text.data(), text.size());
        // The first character is the key, whatever it is, even a blank; white space may be skipped
        // only after it.
        characters[i] = line.u8();
        colours[i] = readPabxColour(line);
    }
    if (head.cut())
        return tvkNotRecognised;
    for (int i = count - 1; i >= 0; --i)  // the first definition of a character wins
        indexes[characters[i]] = uint8_t(i);
    Raster raster(pabxName, width, height, GetBitsPerColors(count), 1, FlagBytePerPixel);
    raster.setColours(colours, size_t(count));
    return readCodedRows(stream, context, raster, int64_t(head.position()),
                         [&](ByteReader& in, ByteSink& row) {
                             while (row.wants(in))
                                 row.put(indexes[in.u8()]);
                             // A row ends after width characters, not at the line break, which is
                             // then taken as CR LF or as a single byte. The last row may have
                             // none.
                             if (!in.accept("\r\n") && in.left() > 0)
                                 in.skip(1);
                         });
}

short writePabx(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, pabxName);
    info.BitsPerPlane = 8;
    info.PaletteKind = PaletteRgb;
    info.PaletteBits = 8;
    if (const short stop = InitializeWriteBlock(context, &info))
        return stop;
    // At least one colour is written, since LoadPABX refuses a count of 0.
    const int count = std::max<int>(context->ColorUsed, 1);
    tvkStreamPrintFormat(stream, "PIX %d %d %d\n", context->Width, context->Height, count);
    for (int i = 0; i < count; ++i) {
        // Multiplying by 0x101 repeats the byte, AB becoming ABAB, so the two low digits that
        // readPabxColour keeps give back the exact value.
        const uint8_t* const colour = info.Palette + 3 * i;
        tvkStreamPrintFormat(stream, "%c #%04x%04x%04x\n", PabxAlphabet[i], colour[0] * 0x101,
                             colour[1] * 0x101, colour[2] * 0x101);
    }
    return tvkWriteCodedRows(stream, context, info, [&](const unsigned char* row, int size, ByteWriter& out) {
        // Pixels beyond the last colour are written as that colour; otherwise the rows would hold
        // characters that the header does not define.
        for (int x = 0; x < size; ++x)
            out.u8(PabxAlphabet[std::min<int>(row[x], count - 1)]);
        out.u8('\n');
    });
}

short SavePABX(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePabx);
}

void PABXGetFormat(_tvk_savetype* list)
{
    // The limit of 64 colours keeps writePabx within its alphabet.
    tvkAccept(list, {tvkWithMaxColours(tvkTypePalette, 64)});
}

}  // namespace

extern const FormatRows textRasterFormats = {
    formatRow("face", "Usenix FaceServer", "fac,face").reads(LoadFace),
    formatRow("atk", "Andrew Toolkit raster object", "atk")
        .signature("\\begindata{raster,")
        .reads(LoadAtk)
        .byContent()
        .needsFile(),
    formatRow("pabx", pabxName, "pix")
        .signature("PIX")
        .reads(LoadPABX)
        .writes(SavePABX, PABXGetFormat)
        .byContent(),
};
