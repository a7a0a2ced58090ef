// X11 bitmaps, which are C source code. The lowest bit of a number is its first pixel.
#include <cctype>
#include <cstdio>
#include <string>

#include "libtvk/core/asciitext.h"
#include "libtvk/core/module.h"
#include "libtvk/core/rows/bombs.h"

namespace {

struct Header {
    int width, height;
    bool hasWords;   // the numbers hold 16 pixels instead of 8
    size_t numbers;  // file offset of the first number
};

// False unless the text has width and height definitions, followed by the start of an array.
bool readHeader(const std::string& text, Header* h)
{
    // The last line may lack a line break. The search then gives npos, which min turns into the
    // text's size, and the loop ends after that line.
    for (size_t begin = 0, end; begin < text.size(); begin = end + 1) {
        end = std::min(text.find('\n', begin), text.size());
        const std::string line = text.substr(begin, end - begin);
        char name[256];
        int value;
        // Other definitions, such as a hot spot's, match here too and are passed over. The limit
        // of 255 leaves room in name for the terminating zero.
        if (sscanf(line.c_str(), "#define %255s %d", name, &value) == 2) {
            if (strstr(name, "_width"))
                h->width = value;
            else if (strstr(name, "_height"))
                h->height = value;
        } else if (line.find("[]") != line.npos) {
            // The brace is sought from this line on in the whole text, so it may stand on a later
            // line. Both sizes must have been defined before the array starts.
            const size_t brace = text.find('{', begin);
            h->hasWords = line.find("short") != line.npos;
            h->numbers = brace + 1;
            return brace != text.npos && h->width > 0 && h->height > 0;
        }
    }
    return false;
}

// -1 when there is no number, or the file ends inside it.
int readHexadecimal(ByteReader& in)
{
    int c = in.u8();
    while (isspace(c) || c == ',')
        c = in.u8();
    // Anything else, such as the closing brace, ends the numbers.
    if (!isxdigit(c))
        return -1;
    int number = 0;
    // The x sets the number back to 0, which drops the prefix: 0x1f goes through 0, 0, 1 and 31.
    // The mask keeps the lowest 16 bits, so that number >> 8 stays within 255 when LoadXbm uses it
    // as an index. The character after the number is consumed too.
    for (; isxdigit(c) || tolower(c) == 'x'; c = in.u8())
        number = isxdigit(c) ? (number << 4 | hexValue(c)) & 0xFFFF : 0;
    return in.cut() ? -1 : number;
}

// Writes one row as text. The bits are reversed because the leftmost pixel is the highest bit in
// row: 0x80 becomes 0x01.
void codeNumbers(const unsigned char* row, int size, ByteWriter& out)
{
    for (int i = 0; i < size; ++i) {
        const int number = BitRevTable[row[i]];
        const char text[] = {'0', 'x', hexDigits[number >> 4], hexDigits[number & 15], ',', ' '};
        out.put(text, sizeof text);
    }
    out.u8('\n');
}

short writeXbm(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    info.Flags = FlagInvertLevels;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    tvkStreamPrintFormat(stream, "#define x_width %d\n#define x_height %d\nstatic char x_bits[] = {\n",
                         context->Width, context->Height);
    const short result = tvkWriteCodedRows(stream, context, info, codeNumbers);
    tvkStreamWriteString(stream, "}; \n");
    return result;
}

}  // namespace

short LoadXbm(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t longestHeader = 1 << 14;
    ByteReader head(stream, longestHeader);
    Header h = {};
    if (!readHeader(std::string(reinterpret_cast<const char*>(head.data()), head.left()), &h))
        return tvkNotRecognised;

    _ld_info info;
    LoadInfoInit(&info);
    info.Width = h.width;
    info.Height = h.height;
    // Each row starts with a new number, so with 16-bit numbers a row fills whole pairs of bytes:
    // 20 pixels take 4 bytes, but 3 with 8-bit numbers.
    info.BytesPerPlane = tvkPaddedBytes(h.width, 1, h.hasWords ? 2 : 1);
    tvkSetText(info.Description, "X BitMap");
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    RowFeeder rows(context, info);
    rows.setPalette(PaletteInvertBits, 0, nullptr);
    // The first reader has taken more than the header from the stream, so go back to the first
    // number before the second reader starts.
    fseeko(stream->File, int64_t(h.numbers), SEEK_SET);
    ByteReader in(stream);
    while (!rows.done()) {
        const int number = readHexadecimal(in);
        if (number < 0)
            break;
        // The low byte holds the first eight pixels and so comes first. With 8-bit numbers, the
        // second byte is not used.
        const unsigned char bytes[] = {BitRevTable[number & 255], BitRevTable[number >> 8]};
        rows.put(bytes, h.hasWords ? 2 : 1);
    }
    return rows.result();
}

short SaveXbm(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeXbm);
}

void XbmGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkTypeBit});
}

extern const FormatRows xbmFormats = {
    formatRow("xbm", "X11 bitmap", "xbm,bm")
        .reads(refusingBombs(LoadXbm))
        .writes(SaveXbm, XbmGetFormat)
        .byContent(),
};
