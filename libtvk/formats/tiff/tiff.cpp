// Tagged Image File Format: pages of strips or tiles, in many codings and sample formats. The common ones are
// read; the others are declined with a message.
#include <algorithm>

#include "libtvk/core/beside/beside.h"
#include "libtvk/core/bitmap/opaque.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/tiff/data.h"
#include "libtvk/formats/tiff/state.h"
#include "libtvk/formats/tiff/write/writer.h"
#include "libtvk/raw/cameraraw.h"

namespace {

// ---- Header ----

struct Header {
    bool bigEndian;
    uint32_t firstDirectory;
};

short readHeader(_tvk_iostream_* stream, _ld_fileio* context, Header* header)
{
    ByteReader in(stream, 8);
    const uint8_t* const order = in.take(2);
    const uint8_t* const version = in.take(2);
    if (!version)
        return tvkReadError;
    if (memcmp(order, "II", 2) && memcmp(order, "MM", 2))
        return tvkNotRecognised;
    header->bigEndian = *order == 'M';
    // Some writers store the version in the wrong byte order.
    const int number = version[0] + version[1], largeFiles = 43;
    if (version[0] && version[1])
        return tvkNotRecognised;
    if (number == largeFiles)
        return tvkDecline(context, "TIFF : BigTIFF files are not supported !");
    header->firstDirectory = header->bigEndian ? in.be32() : in.le32();
    return number != 42 || in.cut() ? tvkNotRecognised : tvkOk;
}

// ---- Reading ----

// Many camera raw files begin with a small preview. The real picture is not a page: it is in a sub-directory,
// or reachable only through the maker's own tags. A sub-directory may also hold a thumbnail, at times a
// larger one.
bool isPreview(_tvk_iostream_* stream, const TiffDirectory& directory, int pages)
{
    if (directory.number(TiffNewSubfileType, 0) & TiffReducedPicture)
        return pages == 1 || directory.find(TiffSubDirectories);
    const size_t mostSearched = 8;
    for (const uint32_t place : directory.numbers(TiffSubDirectories, mostSearched)) {
        TiffDirectory below(stream, directory.bigEndian());
        if (!below.read(place) && !(below.number(TiffNewSubfileType, 0) & TiffReducedPicture) &&
            below.number(TiffImageWidth, 0) > directory.number(TiffImageWidth, 0))
            return true;
    }
    return false;
}

// Calls ExitReadBlock with the page's palette.
void closeRows(const _tiff_state& tiff, _ld_fileio* context)
{
    if (tiff.Photometric == TiffPalette && !tiff.ColorMap.empty() && !tiff.isFax())
        return ExitReadBlock(context, PaletteRgb | PaletteSeparate, 16, tiff.ColorMap.data());
    // In decoded fax rows a set bit is white.
    const bool inverted = tiff.isFax() != (tiff.Photometric == TiffWhiteIsZero);
    ExitReadBlock(context, inverted ? PaletteInvertBits : 0, 0, nullptr);
}

// Canon's raw files begin with a JPEG picture that looks like any page.
bool hasCanonRawMark(_tvk_iostream_* stream)
{
    fseeko(stream->File, 8, SEEK_SET);
    return ByteReader(stream, 4).be32() == be32Of("CR\2\0");
}

// Camera raw files are TIFF files too, and some have that extension. tvkNotRecognised: load the page as TIFF.
short offerToCameraRaw(_tvk_iostream_* stream, const TiffDirectory& directory, bool isReadable,
                       _ld_fileio* context)
{
    const bool isCameras = directory.find(TiffMake) || directory.find(TiffDngVersion);
    const bool isThumbnail =
        isPreview(stream, directory, context->NumberOfImages) || (isCameras && hasCanonRawMark(stream));
    if (!isThumbnail && (isReadable || !isCameras))
        return tvkNotRecognised;
    const short result = LoadCrw2(stream, context);
    if (result != tvkNotRecognised) {
        context->NumberOfImages = 1;
        return result;
    }
    if (isCameras && isThumbnail && !(context->Params.Flags & tvkLoadReduced))
        return tvkDecline(context, tvkUnsupportedCameraRaw);
    if (isThumbnail)
        context->PictureFlags |= tvkPicturePreview;
    return tvkNotRecognised;
}

short load(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, bool mayBeCameraRaw)
{
    Header header = {};
    if (const short refusal = readHeader(stream, context, &header))
        return refusal;
    TiffPage page;
    if (const short failure =
            tvkFindTiffPage(stream, context, header.bigEndian, header.firstDirectory, &page))
        return failure;
    TiffDirectory directory(stream, header.bigEndian);
    if (const short failure = directory.read(page.directory))
        return failure;
    const _tiff_state tiff = tvkReadTiffState(directory, page);
    const short refusal = tvkCheckTiff(directory, tiff, context);
    if (mayBeCameraRaw)
        if (const short result = offerToCameraRaw(stream, directory, !refusal, context);
            result != tvkNotRecognised)
            return result;
    if (refusal)
        return refusal;
    tvkAddTiffMetadata(stream, directory, context);
    if (context->Bitmap)
        context->PictureFlags |= tvkBesideTiffPage(stream, directory, context->NumberOfImages);
    if (context->Bitmap && page.isBeforeCut)
        context->PictureFlags |= tvkPictureIncomplete;
    if (isPreview(stream, directory, context->NumberOfImages))
        context->PictureFlags |= tvkPicturePreview;
    if (tiff.Compression == TiffOldJpeg)
        return tvkLoadOldTiffJpeg(stream, directory, tiff, context);

    _ld_info info;
    const TiffSamples samples = tvkDescribeTiff(directory, tiff, formatName, context, &info);
    // No check for decompression bombs with fax codes, which take one bit for an empty row of any length, or
    // with an embedded or rendered page, whose size is unrelated to the file's.
    if (tiff.Compression != TiffGroup3 && tiff.Compression != TiffGroup4 && stream == context->Stream)
        tvkRefuseBombs(context);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    const short result = tvkReadTiffRows(stream, tiff, samples, context, info);
    closeRows(tiff, context);
    // That the fourth sample is transparency was only a guess.
    if (info.Flags & FlagAlphaIfUsed && context->Bitmap && context->Bitmap->Type == tvkTypeRgba &&
        !tvkIsOpaque(*context->Bitmap))
        context->PictureFlags |= tvkPictureHoldsMore;
    if (result != tvkDeclined)
        return result;
    return context->RowsDelivered ? short(tvkReadError) : tvkDecline(context, "TIFF : Bad LZW codes !");
}

short LoadTiff(_tvk_iostream_* stream, _ld_fileio* context)
{
    return load(stream, context, nullptr, true);
}

}  // namespace

bool tvkIsCameraRawTiff(_tvk_iostream_* stream, const TiffDirectory& first)
{
    if (first.find(TiffDngVersion) || isPreview(stream, first, 1))
        return true;
    if (!first.find(TiffMake))
        return false;
    _ld_fileio context = {};
    const _tiff_state tiff = tvkReadTiffState(first, {0, -1});
    return hasCanonRawMark(stream) || tvkCheckTiff(first, tiff, &context);
}

short LoadTiffData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName)
{
    return load(stream, context, formatName, false);
}

extern const FormatRows tiffFormats = {
    formatRow("tiff", "Tagged Image File Format", "tif,tiff")
        .reads(LoadTiff)
        .looksBeside(tvkArchiveBeside)
        .writes(SaveTiff, TiffGetFormat)
        .holds(tvkPartsMetadata, HoldsAlpha)
        .writesPages(&tiffPages)
        .byContent(),
};
