// Amiga Workbench icons: a normal and a selected picture in bit planes. Later icons store pictures with their
// own palette as encoded text in the list of tool types; the planes are then only a placeholder.
#include <algorithm>
#include <string_view>

#include "libtvk/formats-special/shared/pictures.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Shows a picture of an icon from its bit planes or, if the tool types contain any, from encoded
// text. LoadAmigaIcon goes through the file from front to back, because where a part starts is
// known only once the parts before it have been read. Text pictures replace the planar ones
// altogether, in the picture count as well as in the choice between showText and showPlanes. The
// planes and strings are pointers into the reader's data, so the reader has to live until the rows
// are made.
const char description[] = "Amiga icon";

struct PlanarImage {
    int width, height, depth;
    int stored, filled;  // bit masks: the planes in the file, and those that are all ones
    const uint8_t* planes;

    // Rows fill whole 16-bit words, so 17 pixels take 4 bytes; showPlanes pads its raster likewise
    // and can copy rows whole.
    size_t rowBytes() const { return size_t(tvkPaddedBytes(width, 1, 2)); }
};

typedef std::vector<std::string_view> TextImage;

PlanarImage ReadAmigaIconImage(ByteReader& in)
{
    PlanarImage image;
    in.skip(4);
    image.width = in.be16();
    image.height = in.be16();
    image.depth = in.be16();
    in.skip(4);
    // Bits for planes beyond the depth are dropped, as they would inflate the plane count below: a
    // depth of 2 keeps bits 0 and 1.
    image.stored = in.u8() & ((1 << std::min(image.depth, 8)) - 1);
    image.filled = in.u8();
    in.skip(4);
    image.planes =
        in.take(image.rowBytes() * size_t(image.height) * size_t(__builtin_popcount(unsigned(image.stored))));
    return image;
}

short showPlanes(const _tvk_iostream_* stream, _ld_fileio* context, const PlanarImage& image)
{
    static const uint32_t WorkbenchPalette[] = {0xAAAAAA, 0x000000, 0xFFFFFF, 0x556699,
                                                0x999999, 0xBBBBBB, 0xBBAA99, 0xFFBBAA};
    if (!image.planes || image.stored == 0 || image.depth > 8)
        return tvkNotRecognised;
    Raster raster(description, image.width, image.height, 1, image.depth);
    raster.padRowsTo(2);
    uint32_t colours[256];
    // The eight colours repeat so that deeper icons have a colour for every index; index 9 looks
    // like index 1.
    for (size_t i = 0; i < 256; ++i)
        colours[i] = WorkbenchPalette[i % 8];
    raster.setColours(colours, 256);
    const size_t rowBytes = image.rowBytes();
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        // Stored planes follow one another whole, so the same row of the next one is a full height
        // further on. With height 20 and planes 0 and 2 stored, row 3 comes from stored rows 3 and
        // 23.
        size_t storedRow = size_t(y);
        for (int plane = 0; plane < image.depth; ++plane, row += rowBytes)
            if (image.stored >> plane & 1) {
                memcpy(row, image.planes + storedRow * rowBytes, rowBytes);
                storedRow += size_t(image.height);
            } else if (image.filled >> plane & 1) {
                memset(row, 0xFF, rowBytes);
            }
        return true;
    });
}

std::string_view readString(ByteReader& in)
{
    const size_t size = in.be32();
    const uint8_t* const text = in.take(size);
    return {reinterpret_cast<const char*>(text), text ? size : 0};
}

// A character holds seven bits, or stands for several groups of seven zeros. No value spans two strings.
void decodeString(std::string_view text, int valueBits, ByteSink& values)
{
    uint32_t bits = 0;
    int count = 0;
    for (const uint8_t c : text) {
        // 0x20 to 0x6F stand for 0 to 0x4F, and 0xA1 to 0xD0 continue with 0x50 to 0x7F. Above
        // that the distance from 0xD0 counts zero groups, so 0xD3 gives 21 zero bits. Control
        // characters add nothing.
        const int groups = c < 0x20 ? 0 : c > 0xD0 ? c - 0xD0 : 1;
        const uint32_t group = c > 0xD0 ? 0 : c >= 0xA0 ? c - 0x51u : c - 0x20u;
        for (int i = 0; i < groups; ++i) {
            bits = bits << 7 | group;
            // The count is of bits not yet put out. For 8-bit values the second group makes it 14;
            // one value leaves from the top and 6 bits wait for the next group.
            for (count += 7; count >= valueBits; count -= valueBits)
                values.put(uint8_t(bits >> (count - valueBits) & ((1u << valueBits) - 1)));
        }
    }
}

short showText(const _tvk_iostream_* stream, _ld_fileio* context, TextImage strings)
{
    const size_t headerLength = 5;
    const std::string_view header = strings[0];
    if (header.size() < headerLength)
        return tvkNotRecognised;
    // Numbers are characters counted from '!', which is 0. The colour count has two such digits to
    // the base 64: "!1" is 0 * 64 + 16 = 16.
    const auto number = [&](size_t at) { return uint8_t(header[at]) - 33; };
    const int colours = number(3) * 64 + number(4);
    if (colours < 1 || colours > 256)
        return tvkNotRecognised;
    strings[0].remove_prefix(headerLength);

    Raster raster(description, number(1), number(2), 8);
    uint8_t palette[3 * 256] = {};
    std::vector<uint8_t> indexes(size_t(raster.storedBytes()));
    ByteSink paletteBytes(palette, 3 * size_t(colours)), pixels(indexes.data(), indexes.size());
    // The palette comes first. Pixels begin with a new string, so whatever remains in the string
    // that completes the palette is dropped.
    for (const std::string_view text : strings)
        if (paletteBytes.full())
            decodeString(text, GetBitsPerColors(colours), pixels);
        else
            decodeString(text, 8, paletteBytes);
    raster.setPalette(palette, size_t(colours));
    const size_t width = size_t(raster.Width);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        memcpy(row, &indexes[size_t(y) * width], width);
        // A row counts only if all its pixels were decoded: at width 40, row 2 needs 120 values.
        return size_t(y + 1) * width <= pixels.used();
    });
}

std::vector<TextImage> findTextImages(ByteReader& in)
{
    std::vector<TextImage> images(2);
    // The list's size is given in bytes, four per entry, and the last entry has no string: 16
    // bytes mean three strings.
    for (uint32_t left = in.be32() / 4; left > 1 && !in.cut(); --left) {
        const std::string_view text = readString(in);
        if (text.size() >= 4 && text.substr(0, 2) == "IM" && text[2] >= '0' && text[2] <= '9' &&
            text[3] == '=')
            images[text[2] != '1'].push_back(text.substr(4));
    }
    // Pictures without strings are removed, which showText relies on when it reads the first
    // string. If only the second has strings, it becomes picture 0.
    images.erase(std::remove(images.begin(), images.end(), TextImage()), images.end());
    return images;
}

short LoadAmigaIcon(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The header is a memory dump; its pointers only indicate which parts follow.
    ByteReader in(stream);
    const auto has = [&](size_t pointer) { return in.at(pointer).be32() != 0; };
    const bool hasImage = has(22), hasSelected = has(26), hasTool = has(50), hasToolTypes = has(54),
               isDrawer = has(66);
    in.at(isDrawer ? 78 + 56 : 78);
    if (in.cut() || !hasImage)
        return tvkNotRecognised;
    std::vector<PlanarImage> planar = {ReadAmigaIconImage(in)};
    if (planar[0].stored == 0)
        return tvkNotRecognised;
    // The second image and the tool name are read even if not wanted, since the tool types start
    // only after them.
    if (hasSelected)
        planar.push_back(ReadAmigaIconImage(in));
    if (hasTool)
        readString(in);
    const std::vector<TextImage> texts = hasToolTypes ? findTextImages(in) : std::vector<TextImage>();

    context->NumberOfImages = int(texts.empty() ? planar.size() : texts.size());
    const size_t wanted = wantedPicture(context);
    if (wanted >= size_t(context->NumberOfImages))
        return tvkNotRecognised;
    if (!texts.empty())
        return showText(stream, context, texts[wanted]);
    // If the tool types were cut short, text pictures may have been lost, so this counts for the
    // planes too.
    return unlessCut(showPlanes(stream, context, planar[wanted]), hasToolTypes && in.cut());
}

}  // namespace

extern const FormatRows amigaIconFormats = {
    formatRow("info", "Amiga icon", "info")
        .signature("\xE3\x10\0\1")
        .reads(LoadAmigaIcon)
        .marks(tvkPicturePreview),
};
