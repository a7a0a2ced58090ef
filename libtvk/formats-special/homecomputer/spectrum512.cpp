// Atari ST pictures that change the palette while a line is drawn: Spectrum 512 and GFA Raytrace. The first
// line is used to synchronise with the beam, and stays black.
#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats-special/homecomputer/screenmemory.h"

namespace {

const int lines = 199, lineBytes = 160, wordsPerLine = 48;

// Strides in bytes between lines, between planes, and between groups of 16 pixels.
struct PlaneLayout {
    int line, plane, group;
};
const PlaneLayout asOnScreen = {lineBytes, 2, 8}, wholePlanes = {40, 40 * lines, 2},
                  planesInLine = {lineBytes, 40, 2};

// Returns the colour word of a pixel value at a position. Line 0 is the one after the black first line.
typedef std::function<int(int value, int x, int line)> ColourRule;

short readLines(const _tvk_iostream_* stream, _ld_fileio* context, const char* description,
                const uint8_t* bitmap, const PlaneLayout& layout, const ColourRule& colourOf)
{
    Raster raster(description, 320, 1 + lines, 24);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        for (int x = 0; y > 0 && x < 320; ++x) {
            const uint8_t* const group = bitmap + (y - 1) * layout.line + x / 16 * layout.group;
            int value = 0;
            for (int plane = 0; plane < 4; ++plane)
                value |= tvkGetBitAtBuffer(group + plane * layout.plane, x % 16) << plane;
            const int word = colourOf(value, x, y - 1);
            for (const int shift : {8, 4, 0})
                *row++ = uint8_t((word >> shift & 7) * 255 / 7);
        }
        return true;
    });
}

std::vector<int> readWords(ByteReader& in, size_t count)
{
    std::vector<int> words(count);
    for (int& word : words)
        word = in.be16();
    return words;
}

// Each line has three palettes, and each entry switches to the next palette at its own x position.
ColourRule spectrumRule(std::vector<int> words)
{
    return [words = std::move(words)](int value, int x, int line) {
        const int change = value & 1 ? 10 * value - 5 : 10 * value + 1;
        return words[size_t(line * wordsPerLine + value + (x < change ? 0 : x < change + 160 ? 16 : 32))];
    };
}

short LoadSpectrum(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (stream->Size != 51104)
        return tvkNotRecognised;
    ByteReader in(stream);
    const uint8_t* const bitmap = in.at(lineBytes).take(lines * lineBytes);
    const ColourRule rule = spectrumRule(readWords(in, lines * wordsPerLine));
    return in.cut() ? short(tvkReadError)
                    : readLines(stream, context, "Spectrum 512/4096", bitmap, asOnScreen, rule);
}

// A mask tells which entries of a palette follow; the others, and always the last, are black.
std::vector<int> readMaskedPalettes(ByteReader& in)
{
    std::vector<int> words(lines * wordsPerLine);
    for (size_t first = 0; first < words.size(); first += 16) {
        const int mask = in.be16();
        for (size_t i = 0; i < 15; ++i)
            words[first + i] = mask >> i & 1 ? in.be16() : 0;
    }
    return words;
}

short LoadSpc(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader in(stream, 1 << 16);
    const uint32_t bitmapBytes = in.at(4).be32(), paletteBytes = in.be32();
    if (bitmapBytes < 1 || bitmapBytes > 32092 || paletteBytes < 1 || paletteBytes > 17910)
        return tvkNotRecognised;
    std::vector<uint8_t> bitmap(lines * lineBytes);
    for (ByteSink out(bitmap.data(), bitmap.size()); out.wants(in);) {
        const size_t code = in.u8();
        if (code < 128)
            out.put(in, code + 1);
        else
            out.fill(in.u8(), 258 - code);
    }
    const ColourRule rule = spectrumRule(readMaskedPalettes(in.at(12 + bitmapBytes)));
    return unlessCut(
        readLines(stream, context, "Spectrum 512 (Compressed)", bitmap.data(), wholePlanes, rule), in.cut());
}

// Masked palettes as above, but packed as a bit stream and without the first entry.
std::vector<int> readSmooshedPalettes(MsbBitReader& bits)
{
    std::vector<int> words(lines * wordsPerLine);
    for (size_t first = 0; first < words.size(); first += 16) {
        const uint32_t mask = bits.get(14);
        for (size_t i = 1; i <= 14; ++i)
            for (int channel = 0; channel < 3 && mask >> (14 - i) & 1; ++channel)
                words[first + i] = words[first + i] << 4 | int(bits.get(3));
    }
    return words;
}

short LoadSps(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader in(stream);
    const size_t bitmapBytes = in.at(4).be32(), paletteBytes = in.be32();
    if (in.cut())
        return tvkNotRecognised;
    std::vector<uint8_t> bitmap(lines * lineBytes);
    ByteSink out(bitmap.data(), bitmap.size());
    while (out.wants(in) && in.position() < 12 + bitmapBytes) {
        const size_t code = in.u8();
        if (code < 128)
            out.fill(in.u8(), code + 3);
        else
            out.put(in, code - 127);
    }
    MsbBitReader bits(in.at(12 + bitmapBytes));
    const ColourRule rule = spectrumRule(readSmooshedPalettes(bits));
    // The file's very last bit tells the order of the bitmap.
    const bool inColumns = !(in.at(11 + bitmapBytes + paletteBytes).u8() & 1);
    if (inColumns)
        columnsToRows(std::vector(bitmap).data(), bitmap.data(), lineBytes, lines, 1);
    const short result = readLines(stream, context, "Spectrum 512 (Smooshed)", bitmap.data(),
                                   inColumns ? planesInLine : wholePlanes, rule);
    return unlessCut(result, in.cut() || bits.cut() || !out.full());
}

short LoadGfaRaytrace(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int blockWords = 46;
    if (stream->Size != 50408)
        return tvkNotRecognised;
    ByteReader in(stream);
    const uint8_t* const bitmap = in.at(8 + lineBytes).take(lines * lineBytes);
    const std::vector<int> words = readWords(in, lines * blockWords);
    if (in.cut())
        return tvkReadError;
    // A line begins with the last palette of the line above.
    return readLines(stream, context, "Gfa Raytrace", bitmap, asOnScreen, [&](int value, int x, int line) {
        if (value == 0)
            return 0;
        const int first = 41 + 20 * (value / 2) + 4 * (value & 1),
                  second = 209 + 20 * ((value - 1) / 2) - 4 * (value & 1);
        const int block = x < first ? (line + lines - 1) % lines : line;
        return words[size_t(block * blockWords + value + (x < first ? 30 : x < second ? -1 : 14))];
    });
}

}  // namespace

extern const FormatRows spectrum512Formats = {
    formatRow("spu", "Spectrum 512", "spu").exactSize().reads(LoadSpectrum),
    formatRow("spc", "Spectrum 512 (Compressed)", "spc").signature("SP\0\0").reads(LoadSpc),
    formatRow("sps", "Spectrum 512 (Smooshed)", "sps").signature("SP\0\0").reads(LoadSps),
    formatRow("gfaray", "Gfa Raytrace", "sul").signature("sul\r\n").reads(LoadGfaRaytrace).byContent(),
};
