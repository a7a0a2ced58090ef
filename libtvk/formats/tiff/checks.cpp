// Decides which pages the TIFF reader accepts. A page that passed these checks without being supported would
// be decoded as noise.
#include "libtvk/core/oneof.h"
#include "libtvk/formats/tiff/state.h"

namespace {

// Limits both TileWidth and RowsPerStrip, to 16777216.
const int largestBlockSide = 1 << 24;

short checkCompression(const TiffDirectory& directory, const _tiff_state& tiff, _ld_fileio* context)
{
    static const struct {
        uint32_t compression;
        const char* reason;
    } newer[] = {{34712, "TIFF : JPEG 2000 compression is not supported !"},
                 {34887, "TIFF : LERC compression is not supported !"},
                 {34925, "TIFF : LZMA compression is not supported !"},
                 {50000, "TIFF : ZSTD compression is not supported !"},
                 {50001, "TIFF : WebP compression is not supported !"}};
    // Old JPEG counts as readable only if the directory has the place of a JPEG stream or
    // quantisation tables.
    if (tvkIsOneOf(tiff.Compression,
                   {TiffUncompressed, TiffCcittRle, TiffGroup3, TiffGroup4, TiffLzw, TiffJpeg, TiffDeflate,
                    TiffPackBits, TiffThunderscan, TiffOldDeflate, TiffSgiLog, TiffSgiLog24}) ||
        (tiff.Compression == TiffOldJpeg &&
         (directory.find(TiffJpegInterchangeFormat) || directory.find(TiffJpegQTables))))
        return tvkOk;
    for (const auto& known : newer)
        if (known.compression == tiff.Compression)
            return tvkDecline(context, known.reason);
    // Reached only by codings that have no message in the table. A camera's make or a DNG version
    // then gives the user a more fitting reason.
    const bool isCameraRaw = directory.find(TiffMake) || directory.find(TiffDngVersion);
    return tvkDecline(context,
                      isCameraRaw ? tvkUnsupportedCameraRaw : "TIFF : Bad data compression algorithm !");
}

bool canReadPhotometric(const _tiff_state& tiff)
{
    // The two SGI codings and the logarithmic colours belong together: each coding takes no other
    // colours, and the default refuses these for all other codings.
    switch (tiff.Compression) {
        case TiffSgiLog:
            return tvkIsOneOf(tiff.Photometric, {TiffLogL, TiffLogLuv});
        case TiffSgiLog24:
            return tiff.Photometric == TiffLogLuv;
        default:
            return tvkIsOneOf(tiff.Photometric, {TiffWhiteIsZero, TiffBlackIsZero, TiffRgb, TiffPalette,
                                                 TiffCmyk, TiffYCbCr, TiffLab});
    }
}

bool canReadBits(const _tiff_state& tiff)
{
    const int bits = tiff.BitsPerSample, samples = tiff.SamplesPerPixel;
    // These codings fix the size of their samples, so they are decided before the sample format is
    // looked at. For the SGI ones BitsPerSample is ignored.
    switch (tiff.Compression) {
        case TiffCcittRle:
        case TiffGroup3:
        case TiffGroup4:
            return bits == 1 && samples == 1;
        case TiffThunderscan:
            return bits == 4 && samples == 1;
        case TiffJpeg:
            return bits == 8;
        case TiffSgiLog:
        case TiffSgiLog24:
            return true;
    }
    if (tiff.SampleFormat == TiffComplexIntegers || tiff.SampleFormat == TiffComplexFloats)
        return false;
    const bool isFloat = tiff.SampleFormat == TiffFloatSamples;
    if (isFloat && (tiff.Photometric == TiffLab || tiff.Photometric == TiffYCbCr))  // in units of their own
        return false;
    if (isFloat)
        return tvkIsOneOf(bits, {16, 32, 64});
    if (tiff.Photometric == TiffYCbCr)
        return bits == 8 || bits == 16;
    // Small samples side by side are read for a few kinds only: RGB of 4 bits passes, but a
    // palette index of 4 bits with a second sample does not.
    if (samples > 1 && bits < 8)
        return tvkIsOneOf(bits, {1, 2, 4, 6}) &&
               tvkIsOneOf(tiff.Photometric, {TiffWhiteIsZero, TiffBlackIsZero, TiffRgb, TiffCmyk});
    if (tiff.Photometric == TiffPalette)
        return tvkIsOneOf(bits, {1, 2, 4, 6, 8});
    if (samples == 1 && (bits == 10 || bits == 14))  // a sensor's data
        return false;
    // 10 and 14 bits get here only with several samples, such as RGB of 10 bits.
    return tvkIsOneOf(bits, {1, 2, 4, 6, 8, 10, 12, 14, 16, 32});
}

bool canReadPredictor(const _tiff_state& tiff)
{
    // The predictor for floats works on the bytes of floating-point numbers, so integers can't
    // have it.
    if (tiff.Predictor == TiffPredictFloats)
        return tiff.SampleFormat == TiffFloatSamples;
    // Packed samples don't begin at whole bytes, or share them among components. Grey of 12 bits
    // and RGB of 4 bits are packed; grey of 4 bits is not, and may have differences.
    const bool isPacked = tiff.BitsPerSample < 16 && tiff.BitsPerSample != 8 &&
                          (tiff.SamplesPerPixel > 1 || tiff.BitsPerSample > 8);
    // Predictors 0 and 1 both mean none and pass with packed samples, too.
    return tiff.Predictor <= TiffPredictDifferences && (tiff.Predictor <= 1 || !isPacked);
}

bool hasItsSamples(const _tiff_state& tiff)
{
    if (tiff.Photometric == TiffYCbCr)
        return tiff.SamplesPerPixel == 3;
    const bool isLog = tiff.Photometric == TiffLogL || tiff.Photometric == TiffLogLuv;
    // More samples than colours are fine: RGB may have a fourth. Logarithmic pictures pass
    // whatever their count.
    return isLog || tiff.SamplesPerPixel >= tiff.colours();
}

// YCbCr must be interleaved and subsampled by 1, 2 or 4; the sizes of strips and tiles are limited.
bool canReadLayout(const _tiff_state& tiff)
{
    const TiffColourBlocks& coding = tiff.YCbCr;
    if (tiff.Photometric == TiffYCbCr && (tiff.separatePlanes() || !tvkIsOneOf(coding.across, {1, 2, 4}) ||
                                          !tvkIsOneOf(coding.down, {1, 2, 4})))
        return false;
    // TileWidth may be 0, but RowsPerStrip must be at least 1.
    return tiff.TileWidth >= 0 && tiff.TileWidth <= largestBlockSide && tiff.RowsPerStrip > 0 &&
           tiff.RowsPerStrip <= largestBlockSide;
}

}  // namespace

// The first check that fails gives the message, so their order decides what the user reads. Any
// new coding needs a place in checkCompression and a case in TiffBlocks::decode, which returns 0
// bytes for those it doesn't know.
short tvkCheckTiff(const TiffDirectory& directory, const _tiff_state& tiff, _ld_fileio* context)
{
    if (const short refusal = checkCompression(directory, tiff, context))
        return refusal;
    // Old JPEG skips all further checks, so nothing may be assumed about the other fields of such
    // a page.
    if (tiff.Compression == TiffOldJpeg)
        return tvkOk;
    // Has to come before canReadBits, which accepts the SGI codings without looking at their
    // colours.
    if (!canReadPhotometric(tiff))
        return tvkDecline(context, "TIFF : Bad photometric interpretation !");
    // LZW is a known coding that can be switched off, hence a test apart from checkCompression.
    if (tiff.Compression == TiffLzw && !tvkIsLZWEnabled())
        return tvkDecline(context, "TIFF : Bad compression (LZW) !");
    if (!canReadBits(tiff))
        return tvkDecline(context, "TIFF : Bad bits per sample!");
    if (!canReadPredictor(tiff))
        return tvkDecline(context, "TIFF : Bad predictor !");
    return hasItsSamples(tiff) && canReadLayout(tiff) ? short(tvkOk)
                                                      : tvkDecline(context, "TIFF : Bad layout !");
}
