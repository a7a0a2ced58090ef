// Frame grabbers, microscopes and other imaging instruments: a fixed header, then the rows.
#include <algorithm>

#include "libtvk/formats-special/fax/page.h"
#include "libtvk/formats-special/scientific/bands.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

short LoadIm5(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 80);
    const uint32_t width = head.at(4).le32(), height = head.le32(), planes = head.le32();
    Raster raster("Im5", width, height, 8, shownBands(planes, context), FlagSeparatePlanes);
    // A 16 in this byte means two-byte samples, which are stretched to 8 bits; with other values
    // the rows are taken as bytes.
    if (head.at(48).u8() == 16)
        return readStretchedRows(stream, context, raster, 80, {SampleType::U16, Endian::Little});
    return readStoredRows(stream, context, raster, 80);
}

short LoadSrisun(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 16);
    // The declarations are evaluated from left to right and each read moves the reader on, so
    // their order is the layout: type at 9, bits at 10, version at 11, width at 12, height at 14.
    const int type = head.at(9).u8(), bits = head.u8(), version = head.u8(), width = head.be16(),
              height = head.be16();
    if (version != 2)
        return tvkNotRecognised;
    if (type != 0)
        return tvkDecline(context, "SSI: Data type is not supported!");
    Raster raster("SriSun", width, height, bits);
    // Rows follow each other without padding: 101 pixels of 24 bits take 303 bytes.
    return readStoredRows(stream, context, raster, {256, width * bits / 8});
}

short LoadPhotomatrix(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t headerSize = 56;
    ByteReader head(stream, headerSize);
    // The header gives its own size twice, at 0 and at 48, and a zero follows the second. All
    // three must match before the sides are believed.
    if (head.le32() != headerSize || head.at(48).le32() != headerSize || head.le32() != 0)
        return tvkNotRecognised;
    const uint32_t width = head.at(6).le16(), height = head.le32(), dpi = head.le32();
    Raster page = faxPage("Photomatrix", width, height, dpi, dpi);
    return readFaxPage(stream, context, page, headerSize, group4LsbFirst);
}

short LoadAbs(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 18);
    const bool isBig = head.accept("MM");
    if (!isBig && !head.accept("II"))
        return tvkNotRecognised;
    // The first two letters set the byte order of the header words and of two-byte samples.
    const auto word = [&](size_t at) { return isBig ? head.at(at).be16() : head.at(at).le16(); };
    const int offset = word(4), bytes = word(10);
    if (offset < 2048)
        return tvkNotRecognised;
    // Two bytes mean one deep grey sample, shown with 8 bits. Other counts are bytes per pixel, so
    // 3 gives 24 bits.
    Raster raster("Optocat", word(14), word(16), bytes == 2 ? 8 : 8 * bytes);
    if (bytes == 2)
        return readStretchedRows(stream, context, raster, offset,
                                 {SampleType::U16, isBig ? Endian::Big : Endian::Little});
    return readStoredRows(stream, context, raster, offset);
}

// Grey rows whose width and height are little-endian words.
tvkLoadFunction greyRows(const char* description, size_t sizesAt, int64_t offset)
{
    // The settings are captured by copy, since the loader runs after this function has returned.
    return [=](_tvk_iostream_* stream, _ld_fileio* context) {
        // The two words for width and height are the last bytes needed, hence the 4.
        ByteReader head(stream, sizesAt + 4);
        const int width = head.at(sizesAt).le16(), height = head.le16();
        Raster raster(description, width, height, 8);
        return readStoredRows(stream, context, raster, offset);
    };
}

short LoadVi(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int trueColour = 0x11;
    ByteReader head(stream, 16 + 768);
    const int type = head.at(2).u8(), width = head.le16(), height = head.le16(), count = head.at(11).u8();
    // The count is one byte, which can't hold 256, so 0 stands for it.
    const int colours = count ? count : 256;
    // Pictures with a palette have at least 4 bits per pixel, even with fewer colours than that
    // needs.
    Raster raster("Jovian VI", width, height,
                  type == trueColour ? 24 : std::max(GetBitsPerColors(colours), 4));
    // Moves the reader to the end of the fixed header. A palette read from here moves it further,
    // so its position is the start of the rows with or without one.
    head.at(16);
    if (type != trueColour)
        raster.readPalette(head, size_t(colours), PaletteRgb, 6);
    return head.cut() ? short(tvkNotRecognised)
                      : readStoredRows(stream, context, raster, int64_t(head.position()));
}

// The two variants differ only in a palette after the header, so the file size tells them apart.
tvkLoadFunction kontronRows(const char* description, bool hasPalette)
{
    return [=](_tvk_iostream_* stream, _ld_fileio* context) {
        // Room for the 128 bytes of header and a palette of 256 colours at 3 bytes each.
        ByteReader head(stream, 896);
        const int width = head.at(6).le16(), height = head.le16();
        Raster raster(description, width, height, 8);
        head.at(128);
        if (hasPalette)
            raster.readPalette(head, 256);
        // The rows start where the reader stands: at 128 without a palette, at 896 with one.
        return readRowsToEnd(stream, context, raster, head);
    };
}

// The second byte is zero, so the length must come from the array and not from a search for a
// terminator.
const char kontronSignature[] = "\1\0\x47\x12\x6D\xB0";

}  // namespace

// KONTRON and Zeiss BIVAS share one signature, so it takes the loaders to tell them apart.
extern const FormatRows instrumentFormats = {
    formatRow("im5", "IM5 (Visilog)", "im5").signature("i", 1).weak().reads(LoadIm5).byContent(),
    formatRow("ssi", "SriSun", "ssi").signature("srisunim\0").reads(LoadSrisun).byContent(),
    formatRow("cat", "Photomatrix", "cat")
        .signature("\x5A\0\x0E\1\0\0\0\0\0\0\0\0\1\0", 16)
        .reads(LoadPhotomatrix)
        .byContent(),
    formatRow("abs", "Optocat", "abs").weak().reads(LoadAbs),
    formatRow("sir", "Solitaire Image Recorder", "sir")
        .signature("\x4F\x3A\0\0\x11\0")
        .reads(greyRows("Solitaire Image Recorder", 6, 3072))
        .byContent(),
    formatRow("vi", "Jovian VI", "vi").signature("VI").weak().reads(LoadVi).byContent(),
    formatRow("imgt", "Imaging Technology", "img")
        .signature("IM\0\0")
        .weak()
        .reads(greyRows("Imaging Technology", 4, 64))
        .byContent(),
    formatRow("kntr", "KONTRON", "img").signature(kontronSignature).reads(kontronRows("KONTRON", false)),
    formatRow("dta", "Zeiss BIVAS", "dta")
        .signature(kontronSignature)
        .reads(kontronRows("Zeiss BIVAS", true)),
};
