// Nokia phone logos. Two of the formats store one character per pixel, the other two store bits.
#include "libtvk/formats-special/handheld/darkbits.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

using namespace std::string_view_literals;

// One description serves both loadLogo and writeLogo, so a change to it alters reading and writing
// together.
struct Logo {
    const char* description;
    bool hasCharacters;               // such formats also have 16-bit sizes
    std::string_view before, behind;  // the header bytes written before and after width and height
};

// The `sv` suffix is needed on these headers because they contain zero bytes, where a plain
// literal would end.
const Logo groupGraphics = {"Nokia Group Graphics", true, "NGG\0\1\0"sv, "\1\0\1\0\x53\0"sv};
const Logo operatorLogo = {"Nokia Operator Logo", true, "NOL\0\1\0\6\1\3\0"sv, "\1\0\1\0\x4F\0"sv};
const Logo logoFile = {"Nokia Logo File", false, "NLM \1\2\0"sv, "\1"sv};
// Without the suffix `before` would be empty here, and loadLogo would look for the width at byte 0
// instead of 1.
const Logo otaBitmap = {"Nokia OTA bitmap", false, "\0"sv, "\1"sv};

// A set bit picks the second entry, black. These colours are for the formats that store bits; the
// character formats are read as inverted levels instead.
const uint32_t NokiaPalette[] = {0x66CC66, 0x000000};

void takeLowestBits(ByteReader& stored, uint8_t* row)
{
    // The characters '0' and '1' are 0x30 and 0x31, so the lowest bit is the pixel.
    while (stored.left() > 0)
        *row++ = stored.u8() & 1;
}

// The logo is a template argument so that each format gets a function with just the two parameters
// of a loader, which a format row can take directly.
template <const Logo& logo>
short loadLogo(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The bytes of `before` are skipped, not compared; telling the format is left to the
    // signatures and to LoadNgg.
    seekTo(stream, int64_t(logo.before.size()));
    ByteReader head(stream, 4);
    const auto side = [&] { return logo.hasCharacters ? head.le16() : head.u8(); };
    const int width = side(), height = side();
    Raster raster(logo.description, width, height, 1, 1, logo.hasCharacters ? uint32_t(FlagBytePerPixel) : 0);
    // The position in `head` is 4 or 2, depending on the size of the sides. Group graphics thus
    // start at 6 + 4 + 6 = 16, logo files at 7 + 2 + 1 = 10 and OTA bitmaps at 1 + 2 + 1 = 4.
    StoredRows rows(int64_t(logo.before.size() + head.position() + logo.behind.size()));
    if (logo.hasCharacters) {
        rows.change = takeLowestBits;
        raster.invert();
    } else {
        raster.setColours(NokiaPalette, 2);
    }
    return holdsRows(stream, raster, rows) ? readStoredRows(stream, context, raster, rows)
                                           : short(tvkNotRecognised);
}

// The signature in the format row covers just "G" and a zero at byte 2, so the first letters are
// checked here. NGG and NCG files share one layout.
short LoadNgg(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    return head.accept("NGG\0") || head.accept("NCG\0") ? loadLogo<groupGraphics>(stream, context)
                                                        : short(tvkNotRecognised);
}

short LoadNlm(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Byte 6 is the last byte of logoFile.before, which writeLogo stores as 0. Here it counts the
    // frames behind the first, the one that is loaded. Reading ahead does no harm, since loadLogo
    // seeks from the start of the file.
    const int furtherFrames = ByteReader(stream, 7).at(6).u8();
    if (furtherFrames > 0)
        context->PictureFlags |= tvkPictureHoldsMore;
    return loadLogo<logoFile>(stream, context);
}

void codeCharacters(const uint8_t* row, int size, ByteWriter& out)
{
    // The reverse of takeLowestBits. It needs one byte of 0 or 1 per pixel, which is why writeLogo
    // asks for FlagBytePerPixel.
    for (int x = 0; x < size; ++x)
        out.u8('0' + row[x]);
}

template <const Logo& logo>
short writeLogo(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    if (const short stop = startDarkBits(context, info, logo.description, 1,
                                         logo.hasCharacters ? uint32_t(FlagBytePerPixel) : 0))
        return stop;
    ByteWriter head;
    head.put(logo.before.data(), logo.before.size());
    // Width comes first, as loadLogo reads it, in two bytes or one. The holdsSidesUpTo limits in
    // the format rows have to match these field sizes.
    for (const int side : {context->Width, context->Height})
        logo.hasCharacters ? head.le16(side) : head.u8(side);
    head.put(logo.behind.data(), logo.behind.size());
    head.writeTo(stream);
    return logo.hasCharacters ? tvkWriteCodedRows(stream, context, info, codeCharacters)
                              : WriteUncompressedData(stream, context, info);
}

template <const Logo& logo>
short saveLogo(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeLogo<logo>);
}

}  // namespace

// The signature of otb is a single zero byte, so that row is marked weak and, unlike the other
// three, is not used by content.
extern const FormatRows nokiaFormats = {
    formatRow("ngg", groupGraphics.description, "ngg")
        .signature("G\0", 2)
        .reads(LoadNgg)
        .writes(saveLogo<groupGraphics>, acceptOneBit)
        .holdsSidesUpTo(UINT16_MAX)
        .byContent(),
    formatRow("nol", operatorLogo.description, "nol")
        .signature("NOL\0")
        .reads(loadLogo<operatorLogo>)
        .writes(saveLogo<operatorLogo>, acceptOneBit)
        .holdsSidesUpTo(UINT16_MAX)
        .byContent(),
    formatRow("nlm", logoFile.description, "nlm")
        .signature("NLM ")
        .reads(LoadNlm)
        .writes(saveLogo<logoFile>, acceptOneBit)
        .holdsSidesUpTo(UINT8_MAX)
        .byContent(),
    formatRow("otb", otaBitmap.description, "otb")
        .signature("\0")
        .weak()
        .reads(loadLogo<otaBitmap>)
        .writes(saveLogo<otaBitmap>, acceptOneBit)
        .holdsSidesUpTo(UINT8_MAX),
};
