// X11 pixmaps: colours and pixels as strings, in C source code (version 3) or as plain lines (version 2). One
// to four characters stand for a pixel.
#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>

#include "libtvk/core/module.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/xpm/colours.h"

namespace {

// Iterates over the quoted strings, or over the lines.
class Texts {
public:
    Texts(ByteReader& in, bool lines) : m_in(in), m_lines(lines) {}

    // False when the file ends before the text does.
    bool next(std::string_view* text)
    {
        const std::string_view left(reinterpret_cast<const char*>(m_in.data()), m_in.left());
        // In line mode, all leading line breaks are skipped, so empty lines and the second half of
        // a CR LF pair yield no text. In string mode, everything before the next quote is skipped,
        // and with it the C code and comments between the strings.
        size_t begin = m_lines ? left.find_first_not_of("\r\n") : left.find('"');
        if (begin == left.npos)
            return false;
        begin += m_lines ? 0 : 1;
        size_t end = m_lines ? left.find_first_of("\r\n", begin) : left.find('"', begin);
        // The last line may end with the file, while a string needs its closing quote.
        if (m_lines)
            end = std::min(end, left.size());
        if (end == left.npos)
            return false;
        *text = left.substr(begin, end - begin);
        // Step over the closing quote or line break as well, or the next call would take that
        // quote for an opening one. The text stays a view into the reader's bytes and is not
        // copied.
        m_in.skip(std::min(end + 1, left.size()));
        return true;
    }

private:
    ByteReader& m_in;
    bool m_lines;
};

struct Header {
    int version, width, height, colours, characters;
};

// Packs a pixel's characters into one number, the first character highest: "ab" gives 0x6162. Four
// characters fill the 32 bits, which is why isPixmap allows no more. Without the cast, a character
// above 127 could be negative and overwrite the bits of those before it.
uint32_t codeOf(const char* text, int characters)
{
    uint32_t code = 0;
    for (int i = 0; i < characters; ++i)
        code = code << 8 | (unsigned char)text[i];
    return code;
}

// A hash table from a pixel's characters to its colour's index.
class Codes {
public:
    explicit Codes(size_t count)
    {
        // At least twice as many slots as colours, so there is always an empty one to end the
        // search in find. 100 colours get 256 slots.
        while (size_t(1) << m_bits < 2 * count)
            ++m_bits;
        m_slots.resize(size_t(1) << m_bits);
    }
    // Adding a code again replaces its number; readRows relies on this.
    void add(uint32_t code, int number) { m_slots[find(code)] = {code, number + 1}; }
    // 0 when there is no such colour.
    int numberOf(uint32_t code) const { return std::max(m_slots[find(code)].next - 1, 0); }

private:
    struct Slot {
        uint32_t code;
        int next;  // the index plus 1; 0 in an empty slot
    };
    // Returns the slot that holds the code, or else the empty slot where it belongs, so it serves
    // both add and numberOf.
    size_t find(uint32_t code) const
    {
        // The product wraps at 32 bits, and its top m_bits bits choose the slot. When that is
        // taken by another code, the search goes on to the next slot. The mask wraps it round at
        // the end, which needs a power of two as the size.
        size_t at = code * 2654435761u >> (32 - m_bits);
        while (m_slots[at].next && m_slots[at].code != code)
            at = (at + 1) & (m_slots.size() - 1);
        return at;
    }

    int m_bits = 4;
    std::vector<Slot> m_slots;
};

struct Colour {
    unsigned char levels[4];  // red, green, blue, alpha
};

// One to four hexadecimal digits per channel; of eight digits, the last two are ignored.
Colour readDigits(const std::string& text)
{
    // Three digits give one per channel, six give two, twelve give four. Eight would also give two
    // by division, but are named to make the rule explicit.
    const size_t digits = text.size() == 8 ? 2 : std::clamp<size_t>(text.size() / 3, 1, 4);
    Colour colour = {{0, 0, 0, 255}};
    // Channels for which the text has no digits stay 0.
    for (size_t c = 0; c < 3 && c * digits < text.size(); ++c) {
        const unsigned long value = strtoul(text.substr(c * digits, digits).c_str(), nullptr, 16);
        // Brings each channel to 8 bits. A single digit is doubled, as f is 15 * 17 = 255; of
        // three or four digits the highest two remain, so 1234 gives 0x12.
        colour.levels[c] = (unsigned char)(digits == 1 ? value * 17 : value >> 4 * (digits - 2));
    }
    return colour;
}

Colour readColour(const std::string& text)
{
    // All levels are 0, including alpha. An alpha of 0 is how readPalette and readRows know a
    // transparent colour.
    if (!MyStricmp(text.c_str(), "none"))
        return {};
    if (text[0] == '#')
        return readDigits(text.substr(1));
    const uint32_t rgb = tvkColourOfName(text.c_str());
    return {{(unsigned char)(rgb >> 16), (unsigned char)(rgb >> 8), (unsigned char)rgb, 255}};
}

// The words after a key: "c" colour, "g" and "g4" grey, "m" black and white, "s" a symbolic name.
std::string valueOf(std::string_view wanted, std::string_view text)
{
    // A value may have several words, which are joined by single blanks: for the key "c", the text
    // "c light blue m white" gives "light blue".
    std::string value;
    std::string_view key;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(" \t"), text.size());
        const std::string_view word = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        // A key word ends the value before it, whether or not it is the wanted key.
        if (word == "c" || word == "m" || word == "s" || word == "g" || word == "g4")
            key = word;
        else if (key == wanted && !word.empty())
            value.append(value.empty() ? 0 : 1, ' ').append(word);
    }
    return value;
}

// GIMP gives grey pictures no other key than "g".
std::string colourText(std::string_view text)
{
    // The order is the preference: grey is taken where there is no colour.
    for (const char* key : {"c", "g", "g4"})
        if (std::string value = valueOf(key, text); !value.empty())
            return value;
    return {};
}

bool readHeader(Texts& texts, Header* h)
{
    // Further numbers in this text, such as a hot spot, are ignored.
    std::string_view text;
    return texts.next(&text) && sscanf(std::string(text).c_str(), "%d %d %d %d", &h->width, &h->height,
                                       &h->colours, &h->characters) == 4;
}

bool isPixmap(const Header& h)
{
    return h.width > 0 && h.height > 0 && h.colours > 0 && h.characters >= 1 && h.characters <= 4;
}

// Both vectors have the same order, so an index stands for a code and its colour.
struct Palette {
    std::vector<uint32_t> codes;
    std::vector<Colour> colours;
    int transparent = -1;  // index of the first transparent colour

    bool isIndexed() const { return colours.size() <= 256; }
};

bool readPalette(Texts& texts, const Header& h, Palette* palette)
{
    for (int i = 0; i < h.colours; ++i) {
        std::string_view text;
        if (!texts.next(&text) || text.size() < size_t(h.characters))
            return false;
        // The code is cut off by its length and not at a blank, since a blank may be one of its
        // characters.
        palette->codes.push_back(codeOf(text.data(), h.characters));
        palette->colours.push_back(readColour(colourText(text.substr(size_t(h.characters)))));
        if (palette->transparent < 0 && palette->colours.back().levels[3] == 0)
            palette->transparent = i;
    }
    return true;
}

void describe(const Header& h, const Palette& palette, _ld_info* info)
{
    LoadInfoInit(info);
    info->Width = h.width;
    info->Height = h.height;
    if (palette.isIndexed()) {
        info->Flags = FlagBytePerPixel;
        info->BitsPerPlane = int16_t(GetBitsPerColors(h.colours));
        info->TransparentIndex = int16_t(palette.transparent);
    } else {
        // Alpha is delivered if any colour is transparent. The pixel size that readRows copies
        // follows from this choice.
        info->BitsPerPlane = palette.transparent < 0 ? 24 : 32;
    }
    tvkSetText(info->Description, h.version == 2 ? "X PixMap2" : "X PixMap");
}

short readRows(Texts& texts, _ld_fileio* context, const Header& h, const Palette& palette,
               const _ld_info& info)
{
    Codes codes(palette.codes.size());
    // Goes backwards because a later add replaces an earlier one: if a code is defined twice, its
    // first definition wins.
    for (int i = h.colours - 1; i >= 0; --i) {
        // The picture can name one transparent index, so all transparent colours share the first
        // one's.
        const bool transparent = palette.colours[size_t(i)].levels[3] == 0;
        codes.add(palette.codes[size_t(i)], transparent ? palette.transparent : i);
    }
    // 3 or 4 in a true colour picture, which takes red, green and blue from levels, and alpha if
    // there is a fourth byte. Not used for indexed pixels.
    const size_t pixelBytes = size_t(info.BitsPerPlane / 8);
    for (int y = 0; y < h.height; ++y) {
        std::string_view text;
        // The product is formed as size_t, as it could overflow an int. Surplus characters at the
        // end of a row are ignored.
        if (!texts.next(&text) || text.size() < size_t(h.width) * h.characters)
            return tvkReadError;
        const char* at = text.data();
        unsigned char* out = info.Buffer;
        for (int x = 0; x < h.width; ++x, at += h.characters) {
            const int number = codes.numberOf(codeOf(at, h.characters));
            if (palette.isIndexed()) {
                *out++ = (unsigned char)number;
            } else {
                memcpy(out, palette.colours[size_t(number)].levels, pixelBytes);
                out += pixelBytes;
            }
        }
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

// The array's name, made from the file's name. Quotes and line breaks would break the C code.
std::string arrayName(const char* path)
{
    if (!path || !*path)
        return "Pexolt";
    std::string name = path;
    // Without a slash, rfind gives npos, and adding 1 makes it 0, so nothing is erased.
    // "/tmp/cat.xpm" ends up as "cat_xpm".
    name.erase(0, name.rfind('/') + 1);
    name.resize(std::min(name.rfind('.'), name.size()));
    // The cast keeps bytes above 127, as in UTF-8 names, from counting as control characters.
    for (char& c : name)
        if ((unsigned char)c < ' ' || c == '"' || c == 127)
            c = '_';
    return name + "_xpm";
}

// The characters for each of the 256 pixel values; values beyond the last colour get those of the last.
std::vector<std::string> characters(int colours)
{
    static const char set[] = "`.#abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    std::vector<std::string> codes;
    // The table covers every value of a byte, so writeXpm can look up a pixel without a range
    // check.
    for (int i = 0; i < 256; ++i) {
        const int colour = std::min(i, colours - 1);
        // Up to 63 colours take one character, more take two. Of 256 colours, number 70 is 1 * 64
        // + 6 and gets ".d". The codes must all have the same length, because the file states it
        // once.
        codes.push_back(colours > 63 ? std::string{set[colour / 64], set[colour % 64]}
                                     : std::string{set[colour]});
    }
    return codes;
}

short writeXpm(_tvk_iostream_* stream, _sv_fileio* context)
{
    // A palette picture writes just the entries in use; the other two types have a fixed number.
    const int colours = context->Type == tvkTypeBit    ? 2
                        : context->Type == tvkTypeGrey ? 256
                                                       : context->ColorUsed;
    _sv_info info;
    SaveInfoInit(&info);
    info.Flags = FlagBytePerPixel;
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    info.PaletteKind = PaletteRgb;
    info.PaletteBits = 8;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;

    const std::vector<std::string> codes = characters(colours);
    const size_t codeSize = codes[0].size();
    tvkStreamPrintFormat(stream, "/* XPM */\nstatic char *%s[] = {\n", arrayName(context->Path).c_str());
    tvkStreamPrintFormat(stream, "/* width height num_colors chars_per_pixel */\n");
    tvkStreamPrintFormat(stream, "\"   %3d   %3d   %6d            %1d\",\n/* colors */\n", context->Width,
                         context->Height, colours, int(codeSize));
    const int transparent = tvkStoredTransparent(context);
    for (int i = 0; i < colours; ++i) {
        const unsigned char* const colour = info.Palette + 3 * i;
        // Seven characters and the terminating zero fill the array exactly.
        char text[8] = "None";
        if (i != transparent)
            snprintf(text, sizeof text, "#%02x%02x%02x", colour[0], colour[1], colour[2]);
        tvkStreamPrintFormat(stream, "\"%s c %s\",\n", codes[size_t(i)].c_str(), text);
    }
    tvkStreamWriteString(stream, "/* pixels */\n");
    int rowsLeft = context->Height;
    return tvkWriteCodedRows(stream, context, info, [&](const unsigned char* row, int size, ByteWriter& out) {
        out.u8('"');
        for (int x = 0; x < size; ++x)
            out.put(codes[row[x]].data(), codeSize);
        // The last row closes the array and so takes no comma. rowsLeft is counted down here, once
        // per row.
        const char* const end = --rowsLeft > 0 ? "\",\n" : "\"\n};\n";
        out.put(end, strlen(end));
    });
}

}  // namespace

short LoadXpm(_tvk_iostream_* stream, _ld_fileio* context)
{
    char name[6] = "";
    if (fread(name, 1, sizeof name, stream->File) != sizeof name)
        return tvkNotRecognised;
    Header h = {};
    h.version = !memcmp(name, "! XPM2", 6) ? 2 : 3;
    if (h.version == 3 && (memcmp(name + 3, "XPM", 3) || (name[0] | name[1] | name[2]) & 0x80))
        return tvkNotRecognised;
    // Reading goes on after the six bytes. What remains of the first line is skipped by Texts: a
    // line break in version 2, the end of the comment in version 3.
    ByteReader in(stream);
    Texts texts(in, h.version == 2);
    if (!readHeader(texts, &h) || !isPixmap(h))
        return tvkNotRecognised;
    Palette palette;
    if (!readPalette(texts, h, &palette))
        return tvkReadError;

    _ld_info info;
    describe(h, palette, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    // Always 256 entries; those beyond the file's colours stay black. For a true colour picture
    // the loop does not run.
    std::vector<unsigned char> colours(3 * 256);
    for (size_t i = 0; i < palette.colours.size() && palette.isIndexed(); ++i)
        memcpy(&colours[3 * i], palette.colours[i].levels, 3);
    RowFeeder rows(context, info);
    if (palette.isIndexed())
        rows.setPalette(PaletteRgb, 8, colours.data());
    return readRows(texts, context, h, palette, info);
}

short SaveXpm(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeXpm);
}

void XpmGetFormat(_tvk_savetype* types)
{
    // These types are the cases that writeXpm tells apart when it counts the colours.
    tvkAccept(types, {tvkTypePalette, tvkTypeGrey, tvkTypeBit});
}

extern const FormatRows xpmFormats = {
    formatRow("xpm", "X11 pixmap", "xpm")
        .reads(refusingBombs(LoadXpm))
        .writes(SaveXpm, XpmGetFormat)
        .holds(0, HoldsIndex)
        .byContent(),
};
