// Writes PNG files: the image data are packed here, libpng writes all other chunks.
#include <algorithm>
#include <array>
#include <cmath>

#include "libtvk/core/metadata/namedtexts.h"
#include "libtvk/formats/png/data.h"
#include "libtvk/formats/png/filters.h"
#include "libtvk/formats/png/packing.h"
#include "libtvk/formats/png/parts.h"
#include "libtvk/formats/shared/inch.h"

namespace {

// Saves a picture as PNG in two stages. The save parameters become a Target, whose block layout
// goes to InitializeWriteBlock; after that, one run() of the encoder writes the header, metadata,
// palette and transparency. The rows then take one of two paths: a PngPacker collects and
// compresses them for a single IDAT chunk, or libpng takes them row by row when the picture is
// interlaced or the packer is not ready. Both paths read target.info.Buffer, which WriteBlock
// refills, so the stages cannot change places.
struct Target {
    _sv_info info;
    int colourType, depth;
    int level;   // 0 to 9
    int filter;  // a PngFilter
    bool interlaced;
};

Target describe(const _sv_fileio& context)
{
    const TVK_SAVE_PARAMS& params = context.Params;
    const bool hasPalette = context.Type == tvkTypePalette;
    const bool trueColour = context.Type == tvkTrueColourTypes;
    Target target = {};
    target.colourType = PNG_COLOR_TYPE_GRAY;
    if (trueColour)
        target.colourType = context.BitsPerPixel > 24 ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB;
    else if (hasPalette)
        target.colourType = PNG_COLOR_TYPE_PALETTE;
    // A palette of up to 16 colours takes 4 bits a pixel, one of 17 takes 8. Grey and true colour
    // have 8 bits a sample.
    target.depth = context.Type == tvkTypeBit ? 1 : hasPalette && context.ColorUsed <= 16 ? 4 : 8;
    // Any negative level selects 6, and 12 is cut to 9.
    target.level = params.PngCompressionLevel < 0 ? 6 : std::min<int>(params.PngCompressionLevel, 9);
    // Filtering makes palette indexes, and bytes that hold several pixels, compress worse.
    const bool hasLevels = !hasPalette && target.depth == 8;
    // A filter outside the range from PngFilterSub to PngFilterBest counts as not chosen, and the
    // default below applies.
    const bool chosen = params.PngFilter >= PngFilterSub && params.PngFilter <= PngFilterBest;
    target.filter = chosen ? params.PngFilter : hasLevels ? int(PngFilterBest) : int(PngFilterNone);
    target.interlaced = params.Interlaced;

    _sv_info& info = target.info;
    SaveInfoInit(&info);
    info.BitsPerPlane = int16_t(trueColour ? context.BitsPerPixel : target.depth);
    // Rows end on a whole byte: 5 pixels of 4 bits are 20 bits, and (20 + 7) / 8 gives 3 bytes.
    // The product is formed in 64 bits, as width times bits could overflow an int.
    info.BytesPerPlane = int((int64_t(context.Width) * info.BitsPerPlane + 7) / 8);
    // Each Adam7 pass goes through the whole picture again, so the buffer must then hold all rows
    // at once.
    info.RowsPerBlock = target.interlaced ? context.Height : 1;
    info.PaletteKind = !hasPalette ? 0 : context.ColorMapHasAlpha ? PaletteRgba : PaletteRgb;
    info.PaletteBits = 8;
    snprintf(info.Description, sizeof info.Description, "PiNG");
    return target;
}

// This and the functions up to setTransparentLevel are called where libpng may longjmp.
void setHeader(const PngEncoder& encoder, const _sv_fileio& context, const Target& target)
{
    png_set_compression_level(encoder.png, target.level);
    // The filter flags of libpng are consecutive bits that begin with PNG_FILTER_NONE, so a shift
    // by 1 gives PNG_FILTER_SUB. PngFilterBest is no such bit and stands for all of them.
    png_set_filter(encoder.png, PNG_FILTER_TYPE_BASE,
                   target.filter == PngFilterBest ? PNG_ALL_FILTERS : PNG_FILTER_NONE << target.filter);
    png_set_IHDR(encoder.png, encoder.info, png_uint_32(context.Width), png_uint_32(context.Height),
                 target.depth, target.colourType,
                 target.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_BASE,
                 PNG_FILTER_TYPE_BASE);
    // PNG counts pixels per metre: 300 dpi become 11811, the fraction being dropped. Unless both
    // resolutions are positive, no pHYs chunk is written.
    if (context.Xdpi > 0 && context.Ydpi > 0)
        png_set_pHYs(encoder.png, encoder.info, png_uint_32(context.Xdpi / metresPerInch),
                     png_uint_32(context.Ydpi / metresPerInch), PNG_RESOLUTION_METER);
}

// The text must end in a zero byte, as no length is passed on. png_set_text copies key and text,
// so they need not outlive the call.
void addText(const PngEncoder& encoder, const char* key, const void* text, int compression)
{
    png_text entry = {};
    entry.compression = compression;
    entry.key = const_cast<char*>(key);
    entry.text = static_cast<char*>(const_cast<void*>(text));
    png_set_text(encoder.png, encoder.info, &entry, 1);
}

// The usual texts are Latin-1.
void addNamed(const PngEncoder& encoder, const char* key, const std::string& text)
{
    const bool isAscii = std::all_of(text.begin(), text.end(), [](char c) { return c >= 0; });
    // Text that the conversion to UTF-8 leaves unchanged is taken to be UTF-8 already. It needs an
    // iTXt chunk, since tEXt holds Latin-1; ASCII suits either and stays in tEXt.
    const bool isUtf8 = !isAscii && tvkToUtf8(text) == text;
    addText(encoder, key, text.c_str(), isUtf8 ? PNG_ITXT_COMPRESSION_NONE : PNG_TEXT_COMPRESSION_NONE);
}

// Programs that read PNG files expect profiles for this white point, to the last bit.
const std::array<unsigned char, 12> d50 = {0, 0, 0xF6, 0xD6, 0, 1, 0, 0, 0, 0, 0xD3, 0x2D};
// Offset within the profile's header. setProfile and pngTakesProfile both access twelve bytes from
// here.
const int whiteAt = 68;

// Call this only for a profile that pngTakesProfile accepts, because the fixed offsets rely on the
// size checked there. The changes are made in a copy, which leaves the caller's metadata as they
// are.
void setProfile(const PngEncoder& encoder, const _tvk_metadatentry& entry)
{
    const int checksumAt = 84, checksumSize = 16;
    PngBytes profile(entry.Data, entry.Data + entry.Size);
    if (!std::equal(d50.begin(), d50.end(), &profile[whiteAt])) {
        std::copy(d50.begin(), d50.end(), &profile[whiteAt]);
        // The checksum covers the white point and no longer fits once that is changed. Zeros mean
        // that none was calculated.
        std::fill_n(&profile[checksumAt], checksumSize, 0);
    }
    png_set_iCCP(encoder.png, encoder.info, "ICC profile", PNG_COMPRESSION_TYPE_BASE, profile.data(),
                 png_uint_32(profile.size()));
}

void setMetadata(const PngEncoder& encoder, const _sv_fileio& context)
{
    // An eXIf chunk begins directly with the TIFF header, so these bytes are skipped, and an entry
    // with nothing behind them is left out.
    const int exifHead = 6;  // "Exif" and two zero bytes
    if (context.Comment)
        addNamed(encoder, "Comment", context.Comment);
    // Keeps libpng from comparing the profile with the sRGB profiles it knows.
    png_set_option(encoder.png, PNG_SKIP_sRGB_CHECK_PROFILE, PNG_OPTION_ON);
    png_set_benign_errors(encoder.png, 1);  // a profile that does not suit the pixels is left out
    for (const _tvk_metadatentry* entry = context.Metadata; entry; entry = entry->Next) {
        if (entry->Type == tvkMetaXmp && context.Params.KeepXmp && entry->Size > 0)
            addText(encoder, pngXmpKey, entry->Data, PNG_ITXT_COMPRESSION_NONE);
        else if (entry->Type == tvkMetaIcc && context.Params.Flags & tvkSaveKeepIcc &&
                 pngTakesProfile(*entry))
            setProfile(encoder, *entry);
        else if (entry->Type == tvkMetaExif && context.Params.KeepExif && entry->Size > exifHead)
            png_set_eXIf_1(encoder.png, encoder.info, png_uint_32(entry->Size - exifHead),
                           entry->Data + exifHead);
    }
    // From here on such errors end the run instead of passing as warnings.
    png_set_benign_errors(encoder.png, 0);
    // KeepXmp governs the named texts below as well as the XMP packet.
    if (!context.Params.KeepXmp)
        return;
    for (const tvkNamedText& named : tvkNamedTexts(context.Metadata))
        addNamed(encoder, named.key.c_str(), named.text);
}

// Reads as many entries as the depth allows, 16 or 256, whatever ColorUsed says, so the palette
// must have room for them.
void setPalette(const PngEncoder& encoder, const _sv_fileio& context, const Target& target)
{
    const int count = 1 << target.depth, transparent = context.TransparentIndex;
    const int size = context.ColorMapHasAlpha ? 4 : 3;
    png_color colours[256];
    png_byte alphas[256];
    const unsigned char* from = target.info.Palette;
    for (int i = 0; i < count; ++i, from += size) {
        colours[i] = {from[0], from[1], from[2]};
        alphas[i] = context.ColorMapHasAlpha ? from[3] : i == transparent ? 0 : 255;
    }
    png_set_PLTE(encoder.png, encoder.info, colours, count);
    // PNG treats entries beyond the end of tRNS as opaque. Transparent index 5 thus needs six
    // alphas, five of 255 and a 0, while an index of -1 writes no chunk.
    if (context.ColorMapHasAlpha)
        png_set_tRNS(encoder.png, encoder.info, alphas, count, nullptr);
    else if (transparent >= 0 && transparent < count)
        png_set_tRNS(encoder.png, encoder.info, alphas, transparent + 1, nullptr);
}

// PNG compares this level with samples of the file's own depth, so in a picture of 1 bit only 0 or
// 1 can match.
void setTransparentLevel(const PngEncoder& encoder, int stored)
{
    png_color_16 level = {};
    level.gray = png_uint_16(stored);
    png_set_tRNS(encoder.png, encoder.info, nullptr, 0, &level);
}

// Rows are fetched outside run(), because WriteBlock and the packer are not steps of libpng.
// Nothing is written until all rows are packed. libpng has seen no rows by then, so IEND is
// written by hand rather than by png_write_end.
short writePacked(PngEncoder* encoder, _sv_fileio* context, const Target& target, PngPacker* packer)
{
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        packer->add(target.info.Buffer);
    }
    size_t size = 0;
    const PixelBlock data = packer->pack(target.level, &size);
    if (!data)
        return tvkNoMemory;
    const bool written = encoder->run([&] {
        png_write_chunk(encoder->png, reinterpret_cast<png_const_bytep>("IDAT"), data.get(), size);
        png_write_chunk(encoder->png, reinterpret_cast<png_const_bytep>("IEND"), nullptr, 0);
    });
    return written ? tvkOk : tvkWriteError;
}

short writeThroughLibpng(PngEncoder* encoder, _sv_fileio* context, const Target& target)
{
    // Set inside the steps when WriteBlock stops. The steps then return normally and run() reports
    // success, which is why the last line looks at this value first.
    short stop = tvkOk;
    const bool written = encoder->run([&] {
        // Gives 7 passes for Adam7 and otherwise 1. libpng wants every row in every pass and picks
        // the pixels itself: 8 interlaced rows make 56 calls of png_write_row.
        const int passes = png_set_interlace_handling(encoder->png);
        if (target.interlaced)
            stop = WriteBlock(context, 0, context->Height);
        for (int pass = 0; pass < passes; ++pass)
            for (int y = 0; y < context->Height; ++y) {
                // There is a single pass here, so each row is fetched just once, into the start of
                // the buffer.
                if (!target.interlaced)
                    stop = WriteBlock(context, -1, 1);
                if (stop)
                    return;
                const ptrdiff_t row = target.interlaced ? y : 0;
                png_write_row(encoder->png, target.info.Buffer + row * target.info.BytesPerPlane);
            }
        png_write_end(encoder->png, nullptr);
    });
    return stop ? stop : written ? short(tvkOk) : short(tvkWriteError);
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    PngEncoder encoder(stream);
    if (!encoder.ready())
        return tvkNoMemory;
    Target target = describe(*context);
    if (const short refusal = InitializeWriteBlock(context, &target.info))
        return refusal;
    const bool begun = encoder.run([&] {
        setHeader(encoder, *context, target);
        setMetadata(encoder, *context);
        if (context->Type == tvkTypePalette)
            setPalette(encoder, *context, target);
        else if (const int level = tvkStoredTransparent(context); level >= 0)
            setTransparentLevel(encoder, level);
        png_write_info(encoder.png, encoder.info);
    });
    if (!begun)
        return tvkWriteError;
    // The packer gets each row once, from top to bottom, which cannot serve the passes of an
    // interlaced picture.
    if (!target.interlaced) {
        // PNG filters compare a byte with the one a whole pixel before it: 3 bytes back at 24
        // bits. Pixels smaller than a byte would give 0, so 1 is the least.
        const int pixelBytes = std::max(target.info.BitsPerPlane / 8, 1);
        PngPacker packer(target.info.BytesPerPlane, pixelBytes, context->Height, target.filter);
        if (packer.ready())
            return writePacked(&encoder, context, target, &packer);
    }
    return writeThroughLibpng(&encoder, context, target);
}

}  // namespace

// Accepts a profile with a full header whose white point differs from d50 by at most 8 units in
// each of three big-endian numbers; 9 refuses it. The differences are signed 64-bit values,
// because unsigned ones would wrap below zero.
bool pngTakesProfile(const _tvk_metadatentry& profile)
{
    const int headerSize = 128, rounding = 8;
    if (profile.Size < headerSize)
        return false;
    ByteReader found(profile.Data + whiteAt, d50.size()), expected(d50.data(), d50.size());
    while (found.left() > 0)
        if (std::abs(int64_t(found.be32()) - int64_t(expected.be32())) > rounding)
            return false;
    return true;
}

short SavePng(const char* path, _sv_fileio* context)
{
    if (context->SourceType == tvkTypeCmyk)  // a four-byte type too, but PNG has no CMYK
        return tvkWrongType;
    return tvkWriteFile(path, context, writePicture);
}

// describe() picks a colour type and depth for these types, with grey as its default case; a new
// type needs a case there too.
void PngGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey, tvkTypePalette, tvkTypeBit});
}
