// Turns the user's options for writing into the library's parameters for one format.
#include <algorithm>
#include <cstring>
#include <tuple>

#include "app/core/settings/savesettings.h"
#include "app/core/settings/tvksettings.h"
#include "libtvk/api/formats.h"

namespace {

struct Picture {
    int type;           // pixel type, or -1
    int sourceQuality;  // of the JPEG file it comes from, or 0
};

// Runs after the library's defaults and the options common to all formats, so it sets just what
// its format adds, and a parameter it leaves alone keeps its earlier value.
typedef void (*Fill)(const TVKSaveSettings& s, const Picture& picture, TVK_SAVE_PARAMS& params);

// Moves the choices from 1 upwards past the reserved code: 0 stays 0, 1 becomes 2 and 4 becomes 5.
int16_t greyOrColourPdfCode(int choice)
{
    return int16_t(choice ? choice + 1 : 0);  // code 1 is for black and white only
}

// Leaves a gap at code 3: choice 2 stays 2, choice 3 becomes 4 and choice 6 becomes 7.
int16_t blackAndWhiteTiffCode(int choice)
{
    const int zip = 3;  // in the writer's codes it follows LZW with predictor, which is for colour only
    return int16_t(choice >= zip ? choice + 1 : choice);
}

void fillJpeg(const TVKSaveSettings& s, const Picture& picture, TVK_SAVE_PARAMS& params)
{
    const int leastEstimate = 6;
    // An estimate below 6 counts as unknown, as does 0 for a source that is not a JPEG. With the
    // option on, 92 gives 92, while 5 gives JPEGQuality.
    const bool isKnown = s.useOriginalJPEGQuality && picture.sourceQuality >= leastEstimate;
    params.Quality = int16_t(isKnown ? picture.sourceQuality : s.JPEGQuality);
    params.Interlaced = s.JPEGProgressive;
    params.SmoothFactor = int16_t(s.JPEGSmoothFactor);
    params.DctMethod = int16_t(s.JPEGDCTMethod);
    params.SubSampling = int16_t(s.JPEGSubSampling);
}

void fillJp2k(const TVKSaveSettings& s, const Picture&, TVK_SAVE_PARAMS& params)
{
    enum Mode { quality = 1, ratio = 2, fileSize = 3 };
    // Each target is zeroed unless its mode is chosen, so ratio and file size are never both set.
    // Mode 0 keeps the library's default Quality.
    params.Jp2kRatio = int16_t(s.JP2KMode == ratio ? s.JP2KRatio : 0);
    params.FileSize = s.JP2KMode == fileSize ? s.JP2KFileSize : 0;
    if (s.JP2KMode == quality)
        params.Quality = int16_t(s.JP2KQuality);
    else if (s.JP2KMode == ratio || s.JP2KMode == fileSize)
        params.Quality = 0;
}

void fillWebP(const TVKSaveSettings& s, const Picture&, TVK_SAVE_PARAMS& params)
{
    enum Mode { fileSize = 1, lossless = 2 };
    // Lossless is passed as a quality of -1. In file size mode the quality is still set, along
    // with the target size below.
    params.Quality = int16_t(s.WebPMethod == lossless ? -1 : s.WebPQuality);
    if (s.WebPMethod == fileSize)
        params.FileSize = s.WebPFileSize;
    params.WebpCompress = int16_t(s.WebPCompress);
    params.WebpStrength = int16_t(s.WebPStrength);
    params.WebpSharpness = int16_t(s.WebPSharpness);
    params.WebpPreset = int16_t(s.WebPPreset);
    params.WebpSharpYuv = s.WebPSharpYuv;
}

void fillAvif(const TVKSaveSettings& s, const Picture&, TVK_SAVE_PARAMS& params)
{
    params.AvifCodec = int16_t(s.AvifCodec);
    params.AvifFormat = int16_t(s.AvifFormat);
    params.AvifSpeed = int16_t(s.AvifSpeed);
    params.AvifColorLossless = s.AvifColorLossless;
    // The encoder rejects a range whose minimum exceeds its maximum.
    std::tie(params.AvifColorMin, params.AvifColorMax) = std::minmax(s.AvifColorMin, s.AvifColorMax);
    params.AvifAlphaLossless = s.AvifAlphaLossless;
    std::tie(params.AvifAlphaMin, params.AvifAlphaMax) = std::minmax(s.AvifAlphaMin, s.AvifAlphaMax);
}

void fillPdf(const TVKSaveSettings& s, const Picture& picture, TVK_SAVE_PARAMS& params)
{
    // The three kinds of picture have separate options. Only black and white takes its choice
    // unchanged: 3 gives code 3, where grey or colour gives 4. Type -1 takes the colour option.
    if (picture.type == tvkTypeBit)
        params.Compression = int16_t(s.PDFBinaryCompress);
    else
        params.Compression =
            greyOrColourPdfCode(picture.type == tvkTypeGrey ? s.PDFGreyscaleCompress : s.PDFColorCompress);
    params.Quality = int16_t(s.PDFJpegQuality);
}

void fillTiff(const TVKSaveSettings& s, const Picture& picture, TVK_SAVE_PARAMS& params)
{
    // Grey, colour and unknown types share one option, whose choices are used as codes directly.
    params.Compression =
        picture.type == tvkTypeBit ? blackAndWhiteTiffCode(s.TIFFBinaryCompress) : int16_t(s.TIFFCompress);
    params.Quality = int16_t(s.TIFFQuality);
}

// Rows are found by the library's short name for the format. Each needs a fill function, because
// setDefaultParams calls it without a null check. A row without a dialog, such as jpc, still has
// its options applied.
const struct {
    const char* format;
    bool hasDialog;  // the user can set its options
    Fill fill;
} formats[] = {
    {"jpeg", true, fillJpeg},
    {"guetzli", true, [](auto& s, auto&, auto& params) { params.Quality = int16_t(s.JPEGQuality); }},
    {"png", true,
     [](auto& s, auto&, auto& params) {
         params.PngCompressionLevel = int16_t(s.PNGCompressionLevel);
         params.Interlaced = s.PNGInterlaced;
         params.PngFilter = int16_t(s.PNGFilter);
     }},
    {"gif", true, [](auto& s, auto&, auto& params) { params.Interlaced = s.GIFInterlaced; }},
    {"bmp", true,
     [](auto& s, auto&, auto& params) {
         params.Compression = s.BMPCompress;
         params.Os2Header = s.OS2Header;
     }},
    {"tga", true,
     [](auto& s, auto&, auto& params) {
         params.Compression = s.TGACompress;
         params.TgaBottomUp = s.TGABottomUp;
     }},
    {"pcx", true, [](auto& s, auto&, auto& params) { params.Compression = s.PCXCompress; }},
    {"iff", false, [](auto& s, auto&, auto& params) { params.Compression = s.IFFCompress; }},
    {"soft", false, [](auto& s, auto&, auto& params) { params.Compression = s.SOFTCompress; }},
    {"sgi", false, [](auto& s, auto&, auto& params) { params.Compression = s.SGICompress; }},
    {"tiff", true, fillTiff},
    {"pdf", true, fillPdf},
    {"jp2", true, fillJp2k},
    {"jpc", false, fillJp2k},
    {"webp", true, fillWebP},
    {"avif", true, fillAvif},
    {"heic", true, [](auto& s, auto&, auto& params) { params.Quality = int16_t(s.HeicQuality); }},
    {"jxr", true,
     [](auto& s, auto&, auto& params) {
         params.Quality = int16_t(s.JpegXRQuality);
         params.JxrColorFormat = uint8_t(s.JpegXRColorFormat);
         params.JxrFilter = uint8_t(s.JpegXRFilter);
     }},
    {"jpegxl", true,
     [](auto& s, auto&, auto& params) {
         // Lossless overrides the stored quality and passes 100.
         params.Quality = int16_t(s.JpegXLLossless ? 100 : s.JpegXLQuality);
         params.JpegXlEffort = int16_t(s.JpegXLEffort);
     }},
};

// Null for a format without options, and for the index -1.
const auto* findFormat(int format)
{
    const char* const shortName = tvkFormatGetName(format);
    for (const auto& row : formats) {
        // The null test keeps strcmp from being called for an index that has no name.
        if (shortName && !strcmp(row.format, shortName))
            return &row;
    }
    // Both returns must deduce the same type, and the row type has no name, so the null pointer is
    // cast to the type of a row's address.
    return static_cast<decltype(&formats[0])>(nullptr);
}

}  // namespace

bool TVKSaveSettings::hasSettings(int format)
{
    const auto* const row = findFormat(format);
    return row && row->hasDialog;
}

void TVKSaveSettings::setDefaultParams(TVK_SAVE_PARAMS& params, int format, int pixelType,
                                       int sourceQuality) const
{
    // Comes first, since it would overwrite what is set below; the format's own row is applied
    // last.
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(format);
    params.Flags = keepICC ? uint32_t(tvkSaveKeepIcc) : 0;
    params.KeepExif = keepEXIF;
    params.KeepIptc = keepIPTC;
    params.KeepXmp = keepXMP;

    // From here to the byte order, options are set whatever the format is, so they need no row in
    // the table.
    params.RawHeaderSize = RAWOffset;
    params.RawChannelOrder = int16_t(channelOrder);
    params.RawChannelType = int16_t(channelType);
    params.HP49Header = HP49Header;
    params.Gif87aHeader = GIF87aHeader;
    params.OptimizeHuffman = JPEGOptimizeHuffmanTable;
    params.PnmAscii = PPMInAscii;
    params.OnlyOneStrip = TIFFOnlyOneStrip;
    params.DpxInRgb = DPXInRGB;
    const uint8_t mostSignificantFirst = 2;
    params.DpxByteOrder = DPXMsbf ? mostSignificantFirst : 0;

    if (const auto* const row = findFormat(format))
        row->fill(*this, {pixelType, sourceQuality}, params);
}

void TVKSaveSettings::setDefaultParams(TvkSaveParams& params, int format, int pixelType,
                                       int sourceQuality) const
{
    // Without the cast this overload would call itself endlessly.
    setDefaultParams(static_cast<TVK_SAVE_PARAMS&>(params), format, pixelType, sourceQuality);
    params.rebuildThumbnail = JPEGRebuildThumb;
}

TvkSaveParams::TvkSaveParams()
{
    // Picks the overload for TvkSaveParams, so rebuildThumbnail, which has no initialiser, is set
    // too. Format -1 finds no row, so no fill function runs.
    MySingleton<TVKSettings>::instance().save.setDefaultParams(*this, -1, -1, 0);
}
