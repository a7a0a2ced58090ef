// Vort: a small database. Its root lists the addresses of objects, among them the image and its colour map.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"

namespace {

enum ObjectType { Root = 0, Image = 1, ColourMap = 3 };
enum ImageTag { Pixels = 0, Width, Height, Depth, HasAlpha = 7, IsMapped = 10, IsPacked };
// The same number means different things in different objects: tag 1 is the width in an image and
// the colour count in a colour map. A tag must therefore be read together with the type of its
// object.
enum OtherTag { MapData = 0, MapCount = 1, Child = 2 };

struct Field {
    int tag;
    int64_t value;
};

struct Object {
    int type;
    std::vector<Field> fields;
};

// A byte count, then a big-endian number. The value saturates far above any possible file size.
int64_t readCounted(ByteReader& in)
{
    int64_t value = 0;
    // The cap is applied in each round, so the shift starts from at most 1 << 48 and cannot
    // overflow 64 bits. The bytes 02 01 00 give 256, and a count of 0 gives 0.
    for (int count = in.u8(); count > 0; --count)
        value = std::min(value << 8 | in.u8(), int64_t(1) << 48);
    return value;
}

Object readObject(_tvk_iostream_* stream, int64_t address)
{
    seekTo(stream, address);
    ByteReader in(stream, 1 << 16);
    Object object = {in.u8(), {}};
    // The length is read first, so position() already stands at the first field when the end is
    // computed.
    const size_t length = size_t(readCounted(in)), end = in.position() + length;
    // The length comes from the file and may reach far past its end; cut() then stops the loop.
    while (in.position() < end && !in.cut())
        object.fields.push_back({in.u8(), readCounted(in)});
    // A type of -1 marks a truncated object, which both callers refuse. Types above ColourMap keep
    // their number, because their fields are ignored anyway.
    if (in.cut() && object.type <= ColourMap)
        object.type = -1;
    return object;
}

struct Header {
    int64_t pixels = 0, width = 0, height = 0, depth = 0, map = 0, colours = 0;
    bool hasAlpha = false, packed = false;

    void takeFromImage(const Field& field)
    {
        pixels = field.tag == Pixels ? field.value : pixels;
        width = field.tag == Width ? field.value : width;
        height = field.tag == Height ? field.value : height;
        // A mapped picture counts as 8 bits deep. If both tags occur, the later field decides.
        depth = field.tag == Depth ? field.value : field.tag == IsMapped ? 8 : depth;
        hasAlpha |= field.tag == HasAlpha;
        packed |= field.tag == IsPacked;
    }
    void takeFromMap(const Field& field)
    {
        map = field.tag == MapData ? field.value : map;
        colours = field.tag == MapCount ? std::min<int64_t>(field.value, 256) : colours;
    }
};

// False if an object is truncated.
bool readHeader(_tvk_iostream_* stream, const Object& root, Header& header)
{
    // Limits the number of objects read. Fields with another tag don't use up the count, as the
    // test stops before the decrement.
    int childrenLeft = 10;
    for (const Field& child : root.fields) {
        if (child.tag != Child || childrenLeft-- <= 0)
            continue;
        // Children of children are not followed, so an address that leads back to the root cannot
        // start a loop.
        const Object object = readObject(stream, child.value);
        if (object.type < 0)
            return false;
        for (const Field& field : object.fields)
            if (object.type == Image)
                header.takeFromImage(field);
            else if (object.type == ColourMap)
                header.takeFromMap(field);
    }
    return true;
}

short LoadVort(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Room for the six signature bytes, a count byte and the longest number it can announce: 6 + 1
    // + 255.
    ByteReader head(stream, 6 + 256);
    const Object root = readObject(stream, readCounted(head.at(6)));
    Header h;
    if (root.type != Root || !readHeader(stream, root, h))
        return tvkNotRecognised;
    const int64_t bits = h.hasAlpha && h.depth > 8 ? 32 : h.depth;
    if (bits < 8 || bits % 8 != 0)
        return tvkNotRecognised;
    Raster raster("Vort", h.width, h.height, bits);
    raster.Compression = h.packed ? CompressionRle : CompressionNone;
    seekTo(stream, h.map);
    ByteReader map(stream, 3 * size_t(h.colours));
    if (h.colours > 0 && h.map > 0)
        raster.readPalette(map, size_t(h.colours), PaletteRgb | PaletteSeparate);

    // In indexed pictures an alpha byte follows each index; it is dropped.
    const size_t size = size_t(bits / 8), storedSize = bits == 8 && h.hasAlpha ? 2 : size;
    if (storedSize > size)
        context->PictureFlags |= tvkPictureHoldsMore;
    const short result = readCodedRows(stream, context, raster, h.pixels, [&](ByteReader& in, ByteSink& row) {
        while (row.wants(in)) {
            // A code of 0x83 is followed by three different pixels, a code of 0x04 by one pixel to
            // be repeated five times. Unpacked data has no codes; the 0 used instead gives one
            // pixel once, so the same loop copies it.
            const size_t code = h.packed ? in.u8() : 0;
            const size_t pixels = code & 0x80 ? code & 0x7F : 1, repeats = code & 0x80 ? 1 : code + 1;
            for (size_t i = 0; i < pixels; ++i)
                if (const uint8_t* const pixel = in.take(storedSize))
                    row.repeat(pixel, size, repeats);
        }
    });
    return unlessCut(result, map.cut());
}

}  // namespace

extern const FormatRows vortFormats = {
    formatRow("vort", "Vort", "pix").signature("VORT01").reads(LoadVort).byContent(),
};
