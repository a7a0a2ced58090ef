// Versions 7.0 to 7.5. The header is followed by a thumbnail and then the mipmaps, smallest first, each with
// all its frames, faces and slices.
#include "plugins/vtflib.h"

#include <squish.h>

#include <algorithm>
#include <cstring>

#include "plugins/wholefile.h"

namespace {

struct Channel {
    int shift, bits;  // within the pixel read as a little-endian number; 0 bits means absent
};

// The channels are in the order red, green, blue, alpha. Code 4 has red in the lowest five bits,
// whereas code 17 has it in the highest. Grey formats name the same bits three times. Block
// formats need no channels, because libsquish delivers RGBA.
const struct Format {
    int code, bytes;  // of a pixel, or of a block of 4 x 4
    int blocks;       // libsquish's flag for the block compression, or 0
    Channel channels[4];
} formats[] = {
    {0, 4, 0, {{0, 8}, {8, 8}, {16, 8}, {24, 8}}},
    {1, 4, 0, {{24, 8}, {16, 8}, {8, 8}, {0, 8}}},
    {2, 3, 0, {{0, 8}, {8, 8}, {16, 8}}},
    {3, 3, 0, {{16, 8}, {8, 8}, {0, 8}}},
    {4, 2, 0, {{0, 5}, {5, 6}, {11, 5}}},
    {5, 1, 0, {{0, 8}, {0, 8}, {0, 8}}},
    {6, 2, 0, {{0, 8}, {0, 8}, {0, 8}, {8, 8}}},
    {8, 1, 0, {{}, {}, {}, {0, 8}}},
    {9, 3, 0, {{0, 8}, {8, 8}, {16, 8}}},
    {10, 3, 0, {{16, 8}, {8, 8}, {0, 8}}},
    {11, 4, 0, {{24, 8}, {0, 8}, {8, 8}, {16, 8}}},
    {12, 4, 0, {{16, 8}, {8, 8}, {0, 8}, {24, 8}}},
    {13, 8, squish::kDxt1, {}},
    {14, 16, squish::kDxt3, {}},
    {15, 16, squish::kDxt5, {}},
    {16, 4, 0, {{16, 8}, {8, 8}, {0, 8}}},
    {17, 2, 0, {{11, 5}, {5, 6}, {0, 5}}},
    {18, 2, 0, {{10, 5}, {5, 5}, {0, 5}}},
    {19, 2, 0, {{8, 4}, {4, 4}, {0, 4}, {12, 4}}},
    {20, 8, squish::kDxt1, {}},
    {21, 2, 0, {{10, 5}, {5, 5}, {0, 5}, {15, 1}}},
};

// Null for a code that is not in the table. readHeader then rejects the picture, but a thumbnail
// of such a format merely counts as 0 bytes.
const Format* findFormat(int code)
{
    for (const Format& format : formats)
        if (format.code == code)
            return &format;
    return nullptr;
}

// A double cannot be overflowed by header values, and is exact for every possible file size.
double pictureBytes(const Format& format, unsigned width, unsigned height)
{
    // Blocks at the edges are stored whole: 5 x 5 pixels of code 13 take 2 x 2 blocks of 8 bytes,
    // so 32 bytes.
    const unsigned side = format.blocks ? 4 : 1;
    return double((width + side - 1) / side) * ((height + side - 1) / side) * format.bytes;
}

uint32_t numberAt(const uint8_t* bytes, int size)
{
    // Starts with the last byte, the most significant one: 34 12 gives 0x1234. The result holds at
    // most 4 bytes.
    uint32_t value = 0;
    for (int i = size; i-- > 0;)
        value = value << 8 | bytes[i];
    return value;
}

// pixels points into file, so file must not change once readHeader has set it. It stays null if
// the file is too short for the full-size picture.
struct Image {
    std::vector<uint8_t> file;
    unsigned width = 0, height = 0, flags = 0, pictures = 0;
    const Format* format = nullptr;
    const uint8_t* pixels = nullptr;

    // Fields beyond the end of the file read as 0, so callers need no length check of their own.
    uint32_t field(size_t place, int size) const
    {
        return place + size_t(size) <= file.size() ? numberAt(&file[place], size) : 0;
    }
};

// Owned by its thread: vlCreateImage makes it, vlDeleteImage frees it. The image numbers in the
// interface play no part.
thread_local Image* bound;

// Negative if the file has no mipmap resource.
double placeOfMipmaps(const Image& image, unsigned minorVersion)
{
    // Before 7.3 the mipmaps follow the header and the thumbnail. A header of 80 bytes and a 16 x
    // 16 thumbnail of code 13, which takes 128 bytes, give 208.
    if (minorVersion < 3) {
        const Format* const small = findFormat(int(image.field(57, 4)));
        return image.field(12, 4) +
               (small ? pictureBytes(*small, image.field(61, 1), image.field(62, 1)) : 0);
    }
    // From 7.3 on there is a table of 8-byte entries at offset 80: a 3-byte tag, a byte that is
    // ignored, and the offset of the data. The limit keeps a damaged count from causing a long
    // search.
    const uint32_t mostResources = 32, mipmapsTag = 0x30;
    for (uint32_t i = 0; i < std::min(image.field(68, 4), mostResources); ++i)
        if (image.field(80 + 8 * i, 3) == mipmapsTag)
            return image.field(84 + 8 * i, 4);
    return -1;
}

// Also returns true when the pixels are cut off, so the size, flags and format can still be
// queried.
bool readHeader(Image* image)
{
    const size_t shortestHeader = 64;
    const unsigned minorVersion = image->field(8, 4), mipmaps = image->field(56, 1), mostMipmaps = 17;
    // The length is tested first, because memcmp reads the data directly. The limit on mipmaps
    // keeps the shift by level below well under 32 bits.
    if (image->file.size() < shortestHeader || memcmp(image->file.data(), "VTF", 4) != 0 ||
        image->field(4, 4) != 7 || minorVersion > 5 || mipmaps > mostMipmaps)
        return false;
    image->width = image->field(16, 2);
    image->height = image->field(18, 2);
    image->flags = image->field(20, 4);
    image->format = findFormat(int(image->field(52, 4)));
    double place = placeOfMipmaps(*image, minorVersion);
    if (!image->format || !image->width || !image->height || place < 0)
        return false;

    const bool hasSphere = minorVersion >= 1 && minorVersion < 5 && image->field(26, 2) != 0xFFFF;
    // A cube map has six faces, and in versions 7.1 to 7.4 a seventh unless the field at 26 is
    // 0xFFFF.
    const unsigned faces = image->flags & VtfCubeMap ? 6 + hasSphere : 1;
    const unsigned pictures = std::max(image->field(24, 2), 1u) * faces;
    const unsigned depth = minorVersion >= 2 ? std::max(image->field(63, 2), 1u) : 1;
    // Multiplied in 64 bits and capped, as frames, faces and slices together can exceed 32 bits.
    image->pictures = unsigned(std::min<uint64_t>(uint64_t(pictures) * depth, UINT32_MAX));
    // Skips the reduced levels, which precede the full-size one. With 3 mipmaps, 8 x 8 pixels of 4
    // bytes and a single picture, these are 64 and 16 bytes. The depth shrinks with the level, but
    // the number of frames and faces does not.
    for (unsigned level = 1; level < mipmaps; ++level) {
        const auto reduced = [level](unsigned side) { return std::max(side >> level, 1u); };
        place += pictureBytes(*image->format, reduced(image->width), reduced(image->height)) * pictures *
                 reduced(depth);
    }
    if (place + pictureBytes(*image->format, image->width, image->height) <= double(image->file.size()))
        image->pixels = &image->file[size_t(place)];
    return true;
}

void convertBlocks(const Format& format, const uint8_t* from, uint8_t* to, unsigned width, unsigned height,
                   size_t channels)
{
    for (unsigned top = 0; top < height; top += 4)
        for (unsigned left = 0; left < width; left += 4, from += format.bytes) {
            // Each block unpacks to 16 RGBA pixels. Those beyond the right and bottom edges are
            // dropped: at a width of 6, the second block supplies only columns 4 and 5. Copying 3
            // channels leaves out the alpha.
            uint8_t block[4][4][4];
            squish::Decompress(&block[0][0][0], from, format.blocks);
            for (unsigned y = top; y < std::min(top + 4, height); ++y)
                for (unsigned x = left; x < std::min(left + 4, width); ++x)
                    memcpy(to + (size_t(y) * width + x) * channels, block[y - top][x - left], channels);
        }
}

void convertPixels(const Format& format, const uint8_t* from, uint8_t* to, size_t count, size_t channels)
{
    for (; count > 0; --count, from += format.bytes) {
        const uint32_t pixel = numberAt(from, format.bytes);
        for (size_t c = 0; c < channels; ++c) {
            // Scales each level to 0-255 with rounding: 16 of 31 gives (4080 + 15) / 31 = 132. An
            // absent channel has highest = 0, which must not be divided by; it becomes 0 for a
            // colour and 255, opaque, for alpha.
            const uint32_t highest = (1u << format.channels[c].bits) - 1, absent = c == 3 ? 255 : 0;
            const uint32_t level = pixel >> format.channels[c].shift & highest;
            *to++ = uint8_t(highest ? (level * 255 + highest / 2) / highest : absent);
        }
    }
}

}  // namespace

// There is one image for each thread, and materials are of no use for reading pictures.
bool vlInitialize()
{
    return true;
}

void vlShutdown() {}

bool vlCreateImage(unsigned* image)
{
    // Frees the thread's previous image, so pointers from vlImageGetData become invalid.
    delete bound;
    bound = new (std::nothrow) Image;
    *image = 0;
    return bound;
}

bool vlBindImage(unsigned)
{
    return bound;
}

void vlDeleteImage(unsigned)
{
    delete bound;
    // Makes later calls to vlBindImage and vlImageLoad fail, and keeps vlCreateImage from deleting
    // the image twice.
    bound = nullptr;
}

bool vlCreateMaterial(unsigned* material)
{
    *material = 0;
    return true;
}

bool vlBindMaterial(unsigned)
{
    return true;
}

void vlDeleteMaterial(unsigned) {}

bool vlImageLoad(const char* path, bool)
{
    if (!bound)
        return false;
    *bound = {readWholeFile(path)};
    return readHeader(bound);
}

unsigned vlImageGetFlags()
{
    // Like the other getters, this needs an image made by vlCreateImage on the same thread.
    return bound->flags;
}

unsigned vlImageGetWidth()
{
    return bound->width;
}

unsigned vlImageGetHeight()
{
    return bound->height;
}

int vlImageGetFormat()
{
    // Only valid after vlImageLoad has returned true, which guarantees a known format.
    return bound->format->code;
}

unsigned vlImageGetPictureCount()
{
    return bound->pictures;
}

const unsigned char* vlImageGetData(unsigned frame, unsigned face, unsigned slice, unsigned mipmap)
{
    // Only the first picture at full size is available. The pointer lasts until the thread loads,
    // creates or deletes an image.
    return frame || face || slice || mipmap ? nullptr : bound->pixels;
}

bool vlImageConvert(const unsigned char* from, unsigned char* to, unsigned width, unsigned height,
                    int fromFormat, int toFormat)
{
    // Works without a bound image. The caller provides width x height x 3 or 4 bytes at to, and
    // complete source data at from.
    const Format* const format = findFormat(fromFormat);
    if (!format || !from || (toFormat != VtfRgba && toFormat != VtfRgb))
        return false;
    const size_t channels = toFormat == VtfRgba ? 4 : 3;
    if (format->blocks)
        convertBlocks(*format, from, to, width, height, channels);
    else
        convertPixels(*format, from, to, size_t(width) * height, channels);
    return true;
}
