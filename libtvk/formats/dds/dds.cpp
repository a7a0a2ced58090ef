// DirectDraw surfaces: uncompressed or block-compressed textures, followed by their mipmaps. A cube map has
// up to six faces; each is a page.
#include "libtvk/formats/dds/dds.h"

#include <algorithm>
#include <cstdio>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/dds/blocks.h"
#include "libtvk/formats/shared/colourmasks.h"

namespace {

// Has the same value as the luminance flag below, but is tested in another header field: this one
// in flags, that one in pixelFlags.
const uint32_t hasLevels = 0x20000;                           // header flag: the mipmap count is valid
const uint32_t luminance = 0x20000;                           // pixel format flag: the red channel holds grey
const uint32_t indexes = 0x20, yuv = 0x200, bumps = 0x80000;  // pixel format flags: not colour values

// Filled by readHeader and adjusted by settle; the functions after that only read it.
struct DdsSurface {
    uint32_t flags, width, height, levels;
    uint32_t pixelFlags, fourCC, bits;
    ColourMasks masks;
    int faces;
    bool isStack;  // a volume or texture array; only its first picture is read

    // The count comes from the file, so the clamp also bounds the loop in faceBytes. A count of 0
    // is taken as 1.
    int levelCount() const { return flags & hasLevels ? int(std::clamp(levels, 1u, 256u)) : 1; }
};

// Translates the DXGI format number of a DX10 header into a FourCC or masks. False for an unsupported one.
bool describeNumber(uint32_t number, DdsSurface* h)
{
    // Each row covers a range of numbers, both ends included: 71 lies in 70 to 72 and becomes
    // DXT1. Rows with FourCC 0 are uncompressed and described by their masks.
    static const struct {
        uint32_t first, last, fourCC;
        ColourMasks masks;
    } known[] = {
        {28, 29, 0, {0xFF, 0xFF00, 0xFF0000, 0xFF000000}},
        {70, 72, le32Of("DXT1"), {}},
        {73, 75, le32Of("DXT3"), {}},
        {76, 78, le32Of("DXT5"), {}},
        {79, 80, le32Of("BC4U"), {}},
        {82, 83, le32Of("BC5U"), {}},
        {87, 87, 0, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
        {91, 91, 0, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
    };
    for (const auto& row : known)
        if (number >= row.first && number <= row.last) {
            // Replaces "DX10", so that findBlocks and isPlain treat the surface like one with an
            // older header.
            h->fourCC = row.fourCC;
            // Matters only for the uncompressed rows; for block formats the bits are not looked
            // at.
            h->bits = 32;
            h->masks = row.masks;
            return true;
        }
    return false;
}

// False for an unsupported DXGI format.
bool readHeader(ByteReader& in, DdsSurface* h)
{
    // Sides are cut to 1 << 20, which keeps the later conversions to int and the products in
    // faceBytes within range.
    const uint32_t anyFace = 0xFC00, volume = 0x200000, tooLarge = 1 << 20;
    in.skip(4);  // the header's size
    h->flags = in.le32();
    h->height = std::min(in.le32(), tooLarge);
    h->width = std::min(in.le32(), tooLarge);
    in.skip(4);  // bytes in a row
    const uint32_t depth = in.le32();
    h->levels = in.le32();
    in.skip(11 * 4 + 4);
    h->pixelFlags = in.le32();
    h->fourCC = in.le32();
    h->bits = in.le32();
    // Values in braces are evaluated from left to right, so the masks are read in file order.
    // Arguments in a function call would not have that guarantee.
    h->masks = {in.le32(), in.le32(), in.le32(), in.le32()};
    in.skip(4);
    const uint32_t shape = in.le32();
    // One bit stands for each face: 0xFC00 has six bits set and gives 6 faces. A texture without
    // face bits counts as one.
    h->faces = std::max(__builtin_popcount(shape & anyFace), 1);
    h->isStack = shape & volume && depth > 1;
    in.skip(3 * 4);
    // Only a DX10 header has 20 more bytes. The reader must stop exactly behind the header in
    // either case, since LoadDds takes its position as the start of the pixels.
    if (h->fourCC != le32Of("DX10"))
        return true;
    const uint32_t number = in.le32();
    in.skip(2 * 4);
    h->isStack |= in.le32() > 1;
    in.skip(4);
    return describeNumber(number, h);
}

// Normalises the different ways in which files describe the same uncompressed pixels.
void settle(DdsSurface* h)
{
    // Clearing the code is what lets isPlain accept the surface as 8-bit grey.
    if (h->fourCC == le32Of("L800")) {
        h->fourCC = 0;
        h->bits = 8;
    }
    // Pixels of 15 bits take two bytes, and row sizes are calculated from this number.
    if (h->bits == 15)
        h->bits = 16;
    // With three equal masks the grey value goes to all colours; isMasked also recognises grey by
    // equal masks.
    if (h->pixelFlags & luminance)
        h->masks.green = h->masks.blue = h->masks.red;
}

// Tells whether pixels must be taken apart by their masks or can be read as they are. With 8 bits,
// masks of 0xE0 and 0x1C for red and green need it, and so does grey of 0x0F with alpha of 0xF0;
// full 8-bit grey does not.
bool isMasked(const DdsSurface& h)
{
    const bool isGrey = h.masks.red == h.masks.green && (h.masks.red >= 0xFF || !h.masks.alpha);
    return h.masks.hasColours() && (h.bits == 16 || h.bits == 32 || (h.bits == 8 && !isGrey));
}

// Expects a settled surface. Depths of 8 and 24 bits pass without masks, but 16 and 32 bits need
// colour masks to be understood.
bool isPlain(const DdsSurface& h)
{
    if (h.fourCC || h.pixelFlags & (indexes | yuv | bumps))
        return false;
    return h.bits == 8 || h.bits == 24 || isMasked(h);
}

struct BlockKind {
    const char* name;
    BlockCoding coding;
    int16_t compression;
};

// Several names share a layout: DXT2 is decoded as DXT3, DXT4 as DXT5, and ATI1 and ATI2 as BC4U
// and BC5U. The result points into a static table, so it stays valid and is not freed; null means
// that the pixels are not in known blocks.
const BlockKind* findBlocks(uint32_t fourCC)
{
    static const BlockKind known[] = {
        {"DXT1", BlockCoding::Dxt1, CompressionBc1},      {"DXT2", BlockCoding::Dxt3, CompressionNone},
        {"DXT3", BlockCoding::Dxt3, CompressionNone},     {"DXT4", BlockCoding::Dxt5, CompressionNone},
        {"DXT5", BlockCoding::Dxt5, CompressionBc3},      {"ATI1", BlockCoding::Grey, CompressionNone},
        {"BC4U", BlockCoding::Grey, CompressionNone},     {"ATI2", BlockCoding::RedGreen, CompressionNone},
        {"BC5U", BlockCoding::RedGreen, CompressionNone},
    };
    for (const BlockKind& kind : known)
        if (!memcmp(kind.name, &fourCC, 4))
            return &kind;
    return nullptr;
}

// The size of one face with its mipmaps.
int64_t faceBytes(const DdsSurface& h, const BlockKind* blocks)
{
    // For 8 x 8 pixels in DXT1 with four levels, the sides are 8, 4, 2 and 1, which gives 32 + 8 +
    // 8 + 8 = 56 bytes.
    int64_t bytes = 0;
    for (int level = 0; level < h.levelCount(); ++level) {
        // Shifting a 32-bit number by 32 or more is undefined, and there can be up to 256 levels.
        // A side does not shrink below one pixel.
        const int64_t width = std::max(h.width >> std::min(level, 31), 1u);
        const int64_t height = std::max(h.height >> std::min(level, 31), 1u);
        bytes += blocks ? (width + 3) / 4 * ((height + 3) / 4) * int64_t(tvkBlockBytes(blocks->coding))
                        : width * height * h.bits / 8;
    }
    return bytes;
}

void describe(const DdsSurface& h, const BlockKind* blocks, _ld_info* info)
{
    // Goes into the description in brackets, as in "DirectDraw Surface [DXT1]". Uncompressed
    // surfaces get none, except 8-bit ones that are read without masks.
    const char* const kind = blocks ? blocks->name : h.bits == 8 && !isMasked(h) ? "L8" : nullptr;
    LoadInfoInit(info);
    info->Width = int(h.width);
    info->Height = int(h.height);
    info->Compression = blocks ? blocks->compression : int16_t(CompressionNone);
    tvkSetText(info->Description, "DirectDraw Surface");
    if (kind)
        snprintf(info->Description, sizeof info->Description, "DirectDraw Surface [%s]", kind);
}

short loadPlain(_tvk_iostream_* stream, _ld_fileio* context, const DdsSurface& h, _ld_info* info)
{
    info->BitsPerPlane = int16_t(h.bits);
    // Rows follow each other without padding: 10 pixels of 24 bits take 30 bytes.
    info->BytesPerPlane = int(h.width * h.bits / 8);
    if (isMasked(h)) {
        if (!h.masks.alpha)
            info->Flags = FlagAlphaIfUsed;
        return tvkLoadMaskedPixels(stream, context, h.masks, info);
    }
    // A red mask of 0xFF means that red is the first byte in the file. Other 24-bit surfaces,
    // including those without masks, are taken as blue first.
    if (h.bits == 24 && h.masks.red != 0xFF)
        info->Flags = FlagBgr;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    const RowFeeder rows(context, *info);
    return ReadUncompressedData(stream, context, info);
}

}  // namespace

short LoadDds(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t longestHeader = 4 + 124 + 20;
    ByteReader head(stream, longestHeader);
    if (head.be32() != be32Of("DDS "))
        return tvkNotRecognised;
    DdsSurface h;
    const bool known = readHeader(head, &h);
    // Tested before the format, so that a file that ends within its header is not recognised,
    // rather than declined as an unknown type.
    if (head.cut())
        return tvkNotRecognised;
    // Must precede findBlocks and isPlain, which rely on the normalised FourCC and bits.
    settle(&h);
    const BlockKind* const blocks = findBlocks(h.fourCC);
    if (!known || (!blocks && !isPlain(h)))
        return tvkDecline(context, "DDS : Unknown Type!");

    const int wanted = context->Params.ImageWanted;
    // Pages count from 0; a number outside the faces selects the first one.
    const int page = wanted > 0 && wanted < h.faces ? wanted : 0;
    context->NumberOfImages = h.faces;
    if (h.isStack)
        context->PictureFlags |= tvkPictureHoldsMore;
    // Faces are equal in size and each is followed by its own mipmaps. With the 56 bytes of an 8 x
    // 8 DXT1 face and a header of 128 bytes, page 2 starts at 128 + 2 * 56 = 240.
    fseeko(stream->File, int64_t(head.position()) + page * faceBytes(h, blocks), SEEK_SET);
    _ld_info info;
    describe(h, blocks, &info);
    return blocks ? tvkLoadBlocks(stream, context, &info, blocks->coding)
                  : loadPlain(stream, context, h, &info);
}

extern const FormatRows ddsFormats = {
    formatRow("dds", "DirectDraw Surface", "dds")
        .reads(refusingBombs(LoadDds))
        .writes(SaveDds, DdsGetFormat)
        .holdsSidesUpTo(32768)
        .holds(0, HoldsAlpha)
        .byContent(),
};
