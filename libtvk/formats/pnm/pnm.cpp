// Portable bitmaps, graymaps and pixmaps, as text and in binary form, and the thumbnails of XV, which have
// colours of 3, 3 and 2 bits.
#include "libtvk/formats/pnm/pnm.h"

#include "libtvk/core/rows/bombs.h"

#include <algorithm>
#include <string>

namespace {

// Reads and writes PNM pictures and reads XV thumbnails. On loading, the digit after the P selects
// a Kind, the numbers after it fill a Header, and describe() turns both into the block layout;
// text samples then go through readText and binary ones through tvkReadSamples, each filling
// info.Buffer row by row for ReadBlock. Samples with a maximum other than 255 are scaled to 8 bits
// by a table. On saving, writePnm prints the header and streams the rows as text or bytes. The
// sample reader and two helpers also serve the PAM loader.
struct Kind {
    int bits;
    bool isText;
    const char* description;
};

const int thumbnail = 7;
// The order is that of the digits in the files: P5 is kinds[4].
const Kind kinds[] = {
    {1, true, "Portable Bitmap (Type 1 - ASCII)"},
    {8, true, "Portable Graymap (Type 2 - ASCII)"},
    {24, true, "Portable Pixmap (Type 3 - ASCII)"},
    {1, false, "Portable Bitmap (Type 4 - Binary)"},
    {8, false, "Portable Graymap (Type 5 - Binary)"},
    {24, false, "Portable Pixmap (Type 6 - Binary)"},
    {8, false, "XV visual schnauzer"},
};

struct Header {
    const Kind* kind;
    int width, height, highest;
    std::string comment;

    bool isThumbnail() const { return kind == &kinds[thumbnail - 1]; }
};

bool isDigit(int c)
{
    return c >= '0' && c <= '9';
}

// Reads to the end of the line. Up to 511 characters are kept, the line feed included, and only
// the first comment that is not empty is stored. With a null pointer the comment is just skipped.
void readComment(ByteReader& in, std::string* comment)
{
    const size_t longest = 511;
    std::string text;
    for (int c = ' '; c != '\n' && !in.cut();) {
        c = in.u8();
        if (text.size() < longest && !in.cut())
            text += char(c);
    }
    if (comment && comment->empty())
        *comment = text;
}

// The first character after white space and comments; 0 at the end of the file.
int nextCharacter(ByteReader& in, std::string* comment)
{
    for (;;) {
        const int c = in.u8();
        if (c == '#')
            readComment(in, comment);
        else if (c != ' ' && c != '\n' && c != '\r' && c != '\t')
            return c;
    }
}

// The samples of an ASCII bitmap need no separators.
int readDigit(ByteReader& in)
{
    const int c = nextCharacter(in, nullptr);
    return isDigit(c) ? c - '0' : -1;
}

// Also consumes the character after the number. -1 when there is no number.
int readNumber(ByteReader& in, std::string* comment = nullptr)
{
    const int tooLarge = 100000000;
    int c = nextCharacter(in, comment);
    if (!isDigit(c))
        return -1;
    int number = 0;
    // The limit is applied after each digit, so the product stays within an int: 100000000 * 10 +
    // 9 is below 2147483647.
    for (; isDigit(c); c = in.u8())
        number = std::min(number * 10 + c - '0', tooLarge);
    // A comment may follow a digit directly, as in "12# text". Its # is already consumed, so
    // nextCharacter would not see it.
    if (c == '#')
        readComment(in, comment);
    return number;
}

// False when this is not a PNM file.
bool readHeader(ByteReader& in, Header* h)
{
    const int letter = in.u8(), digit = in.u8();
    if (letter != 'P' || digit < '1' || digit > '7')
        return false;
    h->kind = &kinds[digit - '1'];
    // A thumbnail has a number after P7, which is read and dropped. PAM files begin with P7 too,
    // but a word follows, so they are refused here.
    if (h->isThumbnail() && readNumber(in, &h->comment) < 0)
        return false;
    h->width = readNumber(in, &h->comment);
    h->height = readNumber(in, &h->comment);
    // Bitmaps state no maximum, so their height is the last number. The one character that
    // readNumber takes after the last number is the white space before the samples, which leaves
    // the reader at the first of them.
    h->highest = h->kind->bits == 1 ? 1 : readNumber(in, &h->comment);
    // Missing numbers are -1 and mean another format. Zeros pass, and LoadPpmData declines them
    // with a message.
    return h->width >= 0 && h->height >= 0 && h->highest >= 0;
}

void describe(const Header& h, const char* description, int dpi, _ld_info* info)
{
    LoadInfoInit(info);
    info->Width = h.width;
    info->Height = h.height;
    info->BitsPerPlane = int16_t(h.kind->bits);
    // readText stores one byte for each digit, while binary bitmaps have 8 pixels in a byte.
    if (h.kind->bits == 1 && h.kind->isText)
        info->Flags = FlagBytePerPixel;
    tvkSetFileDepth(h.kind->bits / 8, h.highest, info);
    if (dpi > 0)
        info->Xdpi = info->Ydpi = dpi;
    tvkSetText(info->Description, description ? description : h.kind->description);
}

// The colours that the samples of a thumbnail stand for.
std::vector<unsigned char> thumbnailPalette()
{
    std::vector<unsigned char> palette;
    // Red has the upper 3 bits, green the next 3 and blue the lower 2, each stretched to 0 to 255.
    // Sample 182 has the parts 5, 5 and 2 and gives 182, 182, 170.
    for (int i = 0; i < 256; ++i)
        for (const int level : {(i >> 5) * 255 / 7, (i >> 2 & 7) * 255 / 7, (i & 3) * 85})
            palette.push_back((unsigned char)level);
    return palette;
}

// Maps every value that a file can hold to an 8-bit level; values above `highest` are clamped.
std::vector<unsigned char> levelsOf(int highest)
{
    std::vector<unsigned char> levels(highest > 255 ? 65536 : 256);
    for (int i = 0; i < int(levels.size()); ++i)
        levels[size_t(i)] = (unsigned char)(highest == 65535 ? i >> 8 : std::min(i, highest) * 255 / highest);
    return levels;
}

short readText(_tvk_iostream_* stream, _ld_fileio* context, const Header& h, const _ld_info& info)
{
    const std::vector<unsigned char> levels = levelsOf(h.highest);
    const int samples = tvkStoredRowBytes(info);
    const bool bitmap = h.kind->bits == 1;
    ByteReader in(stream);
    for (int y = 0; y < h.height; ++y) {
        for (int i = 0; i < samples; ++i) {
            const int value = bitmap ? readDigit(in) : readNumber(in);
            if (value < 0)
                return tvkReadError;
            // Numbers in text can exceed the table, unlike binary samples, so the index is limited
            // to its last entry. In a bitmap 0 gives 0 and 1 gives 255; LoadPpmData has asked for
            // the inversion.
            info.Buffer[i] = levels[size_t(std::min(value, int(levels.size()) - 1))];
        }
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

void codeNumbers(const unsigned char* row, int size, ByteWriter& out)
{
    for (int i = 0; i < size; ++i) {
        const int value = row[i];
        if (value > 99)
            out.u8('0' + value / 100);
        // Tests the value and not the digit, so that the middle zero of 205 is written while 7
        // gets no leading zeros.
        if (value > 9)
            out.u8('0' + value / 10 % 10);
        out.u8('0' + value % 10);
        out.u8(' ');
    }
    out.u8('\n');
}

short writePnm(_tvk_iostream_* stream, _sv_fileio* context)
{
    const bool isText = context->Params.PnmAscii, bitmap = context->Type == tvkTypeBit;
    // Text has the kinds 1 to 3 and binary 4 to 6: binary grey is 2 + 3, thus P5.
    const int kind = (bitmap ? 1 : context->Type == tvkTypeGrey ? 2 : 3) + (isText ? 0 : 3);
    _sv_info info;
    SaveInfoInit(&info);
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    // A 1 means black in these bitmaps, hence the inversion. As text, each pixel needs its own
    // byte, because codeNumbers prints one number per byte.
    if (bitmap)
        info.Flags = isText ? FlagInvertLevels | FlagBytePerPixel : FlagInvertLevels;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    // Comes after InitializeWriteBlock so that a refusal leaves no header behind. A grey binary
    // picture starts with "P5", "640 480" and "255" on three lines.
    tvkStreamPrintFormat(stream, "P%d\n%d %d\n%s", kind, context->Width, context->Height,
                         bitmap ? "" : "255\n");
    return isText ? tvkWriteCodedRows(stream, context, info, codeNumbers)
                  : WriteUncompressedData(stream, context, info);
}

}  // namespace

// Expects the stream at the first sample and returns it there, because the caller reads the
// samples next. It jumps over the picture and looks for a P and a digit, after white space or
// comments.
void tvkNoteFurtherPnm(_tvk_iostream_* stream, _ld_fileio* context, const _ld_info& info, int highest)
{
    const int64_t rows = ftello(stream->File);
    // Samples above 255 take two bytes: 640 by 480 pixels of three such samples are 1920 * 480 * 2
    // = 1843200 bytes.
    const int64_t size = int64_t(tvkStoredRowBytes(info)) * info.Height * (highest > 255 ? 2 : 1);
    fseeko(stream->File, rows + size, SEEK_SET);
    ByteReader behind(stream, 16);
    if (nextCharacter(behind, nullptr) == 'P' && isDigit(behind.u8()))
        context->PictureFlags |= tvkPictureHoldsMore;
    fseeko(stream->File, rows, SEEK_SET);
}

void tvkSetFileDepth(int components, int highest, _ld_info* info)
{
    // Rows are delivered with 8 bits a sample, so only deeper files have a depth of their own to
    // record.
    if (highest <= 255)
        return;
    info->FileWidth = info->Width;
    info->FileHeight = info->Height;
    info->FileNumberOfPlanes = components;
    // Finds the highest set bit of the maximum plus one: 4095 gives 4096 and thus 12 bits, 65535
    // gives 16.
    info->FileBitsPerPlane = 31 - __builtin_clz(unsigned(highest) + 1);
    info->FileBytesPerPlane = info->Width * components * 2;
}

short tvkReadSamples(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, int highest)
{
    // With this maximum the bytes are already final levels and need no table.
    if (highest == 255)
        return ReadUncompressedData(stream, context, info);
    const std::vector<unsigned char> levels = levelsOf(highest);
    const size_t samples = size_t(tvkStoredRowBytes(*info)), sampleBytes = highest > 255 ? 2 : 1;
    std::vector<unsigned char> row(samples * sampleBytes);
    for (int y = 0; y < info->Height; ++y) {
        if (fread(row.data(), 1, row.size(), stream->File) != row.size())
            return tvkReadError;
        // Two-byte samples have the high byte first: 0x12, 0x34 is 0x1234.
        for (size_t i = 0; i < samples; ++i)
            info->Buffer[i] = levels[sampleBytes == 1 ? row[i] : size_t(row[2 * i] << 8 | row[2 * i + 1])];
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

short LoadPpmData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int dpi)
{
    const size_t longestHeader = 1 << 16;  // comments have no limit of their own
    // The picture need not start at the beginning of the file, so the position after the header is
    // counted from here.
    const int64_t begin = ftello(stream->File);
    ByteReader head(stream, longestHeader);
    Header h;
    if (!readHeader(head, &h))
        return tvkNotRecognised;
    if (h.width == 0 || h.height == 0 || h.highest == 0 || h.highest > 65535)
        return tvkDecline(context, "Portable Bitmap : Bad picture's size !");

    _ld_info info;
    describe(h, description, dpi, &info);
    AddComment(context, h.comment.data(), int(h.comment.size()));
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    const std::vector<unsigned char> palette = thumbnailPalette();
    RowFeeder rows(context, info);
    // The header's reader may have read ahead, so the stream is set to the byte after the header
    // before any samples are read.
    fseeko(stream->File, begin + int64_t(head.position()), SEEK_SET);
    if (h.isThumbnail())
        rows.setPalette(PaletteRgb, 8, palette.data());
    else if (h.kind->bits == 1)
        rows.setPalette(PaletteInvertBits, 0, nullptr);
    if (h.kind->isText)
        return readText(stream, context, h, info);
    // Packed bits and thumbnail indexes are no levels to be scaled. The value 255 makes
    // tvkReadSamples pass them on unchanged.
    const int highest = h.kind->bits > 1 && !h.isThumbnail() ? h.highest : 255;
    tvkNoteFurtherPnm(stream, context, info, highest);
    return tvkReadSamples(stream, context, &info, highest);
}

short LoadPpm(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadPpmData(stream, context, nullptr, 0);
}

short SavePpm(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePnm);
}

void PbmGetFormat(_tvk_savetype* types)
{
    types[0] = {tvkTypeBit, 0, 0, "pbm"};
}

void PgmGetFormat(_tvk_savetype* types)
{
    types[0] = {tvkTypeGrey, 0, 0, "pgm"};
}

void PpmGetFormat(_tvk_savetype* types)
{
    types[0] = {tvkThreeByteTypes, 0, 0, "ppm"};
}

// Fills three entries, so the caller's array must have room for them.
void PnmGetFormat(_tvk_savetype* types)
{
    PpmGetFormat(types);
    PgmGetFormat(types + 1);
    PbmGetFormat(types + 2);
}

// Every row reads through LoadPpm, which goes by the digit in the file and not by the name, so
// recognition by content is needed in one row only. Thumbnails are not written, as writePnm makes
// the kinds 1 to 6.
extern const FormatRows pnmFormats = {
    formatRow("pnm", "Portable anymap", "pnm")
        .reads(refusingBombs(LoadPpm))
        .writes(SavePpm, PnmGetFormat)
        .byContent(),
    formatRow("pbm", "Portable bitmap", "pbm").reads(refusingBombs(LoadPpm)).writes(SavePpm, PbmGetFormat),
    formatRow("pgm", "Portable graymap", "pgm").reads(refusingBombs(LoadPpm)).writes(SavePpm, PgmGetFormat),
    formatRow("ppm", "Portable pixmap", "ppm").reads(refusingBombs(LoadPpm)).writes(SavePpm, PpmGetFormat),
    formatRow("p7", "XV thumbnail", "p7").reads(refusingBombs(LoadPpm)),
};
