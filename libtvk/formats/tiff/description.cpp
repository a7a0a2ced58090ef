// Describes a TIFF page: the layout of the delivered rows, and the properties shown to the user.
#include <algorithm>

#include "libtvk/core/oneof.h"
#include "libtvk/formats/fax/fax.h"
#include "libtvk/formats/tiff/state.h"

namespace {

// ---- Channels ----

// What kind of alpha the sample is, or TiffNoAlpha.
uint32_t alphaKind(const _tiff_state& tiff, int sample)
{
    // Extra samples are the last ones of a pixel: with 5 samples and 2 extras, first is 3 and
    // sample 4 reads entry 1. The sample must be below SamplesPerPixel, or the index would pass
    // the end of the list.
    const int first = tiff.SamplesPerPixel - int(tiff.ExtraSamples.size());
    const uint32_t kind = sample >= first ? tiff.ExtraSamples[size_t(sample - first)] : uint32_t(TiffNoAlpha);
    return kind == TiffMultipliedAlpha || kind == TiffPlainAlpha ? kind : uint32_t(TiffNoAlpha);
}

// The first sample that is alpha, or the number of samples.
int alphaSample(const _tiff_state& tiff)
{
    // Starting behind the colours keeps a colour sample from being taken for alpha when the list
    // of extras is longer than it should be.
    int sample = tiff.colours();
    while (sample < tiff.SamplesPerPixel && alphaKind(tiff, sample) == TiffNoAlpha)
        ++sample;
    return sample;
}

// The right shift that reduces 16-bit samples to 8 bits: some instruments use only the lower bits.
int shiftOf(const _tiff_state& tiff)
{
    const uint32_t most = tiff.MaxSampleValue;
    // In uncompressed and LZW files, an 8-bit maximum may be left over from before a conversion to 16 bits.
    if (most == 0 || most > 4095 ||
        (most < 256 && (tiff.Compression == TiffUncompressed || tiff.Compression == TiffLzw)))
        return 8;
    // The shift brings the maximum down to a byte: 1023 >> 2 and 4095 >> 4 are both 255, and
    // values up to 255 need no shift.
    return most < 256 ? 0 : most < 1024 ? 2 : 4;
}

// Also sets the flags of info that alpha needs.
TiffSamples describeSamples(const _tiff_state& tiff, _ld_info* info)
{
    TiffSamples samples = {};
    const int colours = tiff.colours();
    samples.channels = colours;
    samples.step = tiff.samplesInRow();
    samples.separate = tiff.separatePlanes();
    // A lone grey or index sample is the source for all three colours, which matters once alpha
    // raises the pixel to four channels.
    for (int c = 0; c < 3; ++c)
        samples.places[c] = colours == 1 ? 0 : c;
    samples.places[3] = 3;

    // Indexes can be paired with alpha only when each fills a whole byte and there is a colour map
    // to look them up in.
    const bool areIndexes =
        tiff.Photometric == TiffPalette && tiff.BitsPerSample == 8 && !tiff.ColorMap.empty();
    if (tiff.Photometric == TiffRgb || tiff.Photometric == TiffBlackIsZero || areIndexes) {
        const int alpha = alphaSample(tiff);
        const bool found = alpha < tiff.SamplesPerPixel;
        // Many programs don't say what the fourth sample is, and some leave it empty.
        const bool likely = !found && colours == 3 && tiff.SamplesPerPixel == 4 &&
                            tiff.ExtraSamples.size() < 2 && !tiff.HasSelections;
        // Declared alpha is taken wherever it lies among the extras. A guessed one is the fourth
        // sample, counts as not multiplied, and is flagged so that it applies only if used.
        if (found || likely) {
            samples.channels = 4;
            samples.hasAlpha = true;
            samples.places[3] = found ? alpha : 3;
            samples.areIndexes = areIndexes;
            samples.alphaMultiplied = found && !areIndexes && alphaKind(tiff, alpha) == TiffMultipliedAlpha;
            info->Flags |= likely ? uint32_t(FlagAlphaIfUsed) : 0;
        }
    }

    const bool decodedToBytes =
        tiff.Compression == TiffSgiLog || tiff.Compression == TiffSgiLog24 || tiff.Photometric == TiffYCbCr;
    // The decoders for these codings already deliver interleaved bytes. The step and plane layout
    // of the file are therefore replaced, and returning here leaves byte order, predictor, shift
    // and number format at zero, so that they aren't applied to finished bytes.
    if (decodedToBytes) {
        samples.bits = 8;
        samples.step = samples.channels;
        samples.separate = false;
        return samples;
    }
    samples.bits = tiff.BitsPerSample;
    samples.isFloat = tiff.SampleFormat == TiffFloatSamples && tvkIsOneOf(samples.bits, {16, 32, 64});
    // Signed bytes are recognised only in pictures with one colour sample.
    samples.isSigned = tiff.SampleFormat == TiffSignedSamples &&
                       (tvkIsOneOf(samples.bits, {16, 32}) || (samples.bits == 8 && colours == 1));
    samples.bigEndian = tiff.BigEndian;
    samples.predictor = tiff.Predictor;
    samples.shift = shiftOf(tiff);
    // Zero channels marks packed pixels of less than a byte; describeRows then takes the pixel
    // size from bits.
    if (samples.bits < 8 && tiff.SamplesPerPixel == 1)
        samples.channels = 0;
    return samples;
}

// ---- Properties ----

// Where the picture lies on its page, in pixels.
int positionOf(const TiffDirectory& directory, int tag, int resolutionTag)
{
    // The limit is applied before the conversion to int, which would be undefined for a larger
    // value. A position of 2.5 at a resolution of 300 gives 750; a missing tag makes the ratio,
    // and so the result, 0.
    const double mostPixels = 1e9;
    return int(std::min(directory.ratio(tag) * directory.ratio(resolutionTag), mostPixels) + 0.5);
}

void describeCompression(const _tiff_state& tiff, _ld_info* info)
{
    static const struct {
        int compression;
        tvkCompression code;
        const char* text;
    } known[] = {{TiffCcittRle, CompressionCcittRle, ""},  {TiffGroup3, CompressionGroup3, ""},
                 {TiffGroup4, CompressionGroup4, ""},      {TiffLzw, CompressionLzw, ""},
                 {TiffJpeg, CompressionJpeg, ""},          {TiffDeflate, CompressionZip, ""},
                 {TiffOldDeflate, CompressionZip, ""},     {TiffPackBits, CompressionRle, ""},
                 {TiffSgiLog, CompressionOther, "SGILog"}, {TiffSgiLog24, CompressionOther, "SGILog24"}};
    // A compression that isn't listed leaves both fields as LoadInfoInit set them.
    for (const auto& row : known)
        if (uint32_t(row.compression) == tiff.Compression) {
            info->Compression = int16_t(row.code);
            tvkSetText(info->CompressionText, row.text);
        }
    // Has to follow the loop, which has just stored the one-dimensional code for Group 3.
    if (tiff.Compression == TiffGroup3 && tiff.T4Options & FaxTwoDimensional)
        info->Compression = CompressionGroup32D;
}

void describeColours(const _tiff_state& tiff, _ld_info* info)
{
    // Grey, RGB and palette pictures match no case and keep the initial model.
    switch (tiff.Photometric) {
        case TiffCmyk:
            info->Flags |= FlagCmyk;
            info->ColorModel = ModelCmyk;
            break;
        case TiffYCbCr:
            info->ColorModel = ModelYCbCr;
            break;
        case TiffLab:
            info->Flags |= FlagLabTiff;
            info->ColorModel = ModelLab;
            break;
        case TiffLogL:
            info->ColorModel = ModelLogL;
            break;
        case TiffLogLuv:
            info->ColorModel = ModelLogLuv;
            break;
    }
}

void describeRows(const _tiff_state& tiff, const TiffSamples& samples, _ld_info* info)
{
    info->Flags |= tiff.TileWidth ? uint32_t(FlagTiled) : 0;
    info->Width = tiff.Width;
    info->Height = tiff.Height;
    info->BitsPerPlane = int16_t(samples.channels ? 8 * samples.channels : samples.bits);
    // Rounds up to whole bytes: 5 pixels of 4 bits are 20 bits, which take 3 bytes. The product is
    // formed in 64 bits because width times bits can exceed an int.
    info->BytesPerPlane = int((int64_t(tiff.Width) * info->BitsPerPlane + 7) / 8);
    if (samples.bits <= 8)
        return;
    // Deeper samples are delivered as bytes, so the file's own layout is recorded separately. For
    // 100 pixels of three 16-bit samples, the delivered row has 300 bytes and the file's row 600.
    info->FileWidth = tiff.Width;
    info->FileHeight = tiff.Height;
    info->FileNumberOfPlanes = std::min(tiff.SamplesPerPixel, 4);
    info->FileBitsPerPlane = samples.bits;
    info->FileBytesPerPlane = int(int64_t(tiff.Width) * info->FileNumberOfPlanes * samples.bits / 8);
}

void describeFormat(const TiffDirectory& directory, const _tiff_state& tiff, const char* formatName,
                    _ld_info* info)
{
    snprintf(info->Description, sizeof info->Description, "%s%s",
             tvkIsTiffMap(directory) ? "GeoTIFF" : "TIFF", tiff.TileWidth ? " (Tiled)" : "");
    if (formatName)
        tvkSetText(info->Description, formatName);
}

void addFacts(const TiffDirectory& directory, const _tiff_state& tiff, _ld_fileio* context)
{
    if (tiff.Photometric <= TiffBlackIsZero)
        AddStringInfos(context, "Photometric Interpretation",
                       tiff.Photometric == TiffBlackIsZero ? "Black=0" : "White=0", 0);
    AddIntegerInfos(context, "PhotometricInterpretation", int(tiff.Photometric));
    AddIntegerInfos(context, "PlanarConfiguration", tiff.PlanarConfiguration);
    AddIntegerInfos(context, "SamplesPerPixel", tiff.SamplesPerPixel);
    // An absent unit counts as inches. With any other unit than these two, the position is left
    // alone, since it has no fixed relation to pixels.
    const uint32_t unit = directory.number(TiffResolutionUnit, TiffPerInch);
    if (directory.find(TiffXPosition) && directory.find(TiffYPosition) &&
        (unit == TiffPerInch || unit == TiffPerCentimetre)) {
        context->X = positionOf(directory, TiffXPosition, TiffXResolution);
        context->Y = positionOf(directory, TiffYPosition, TiffYResolution);
    }
}

}  // namespace

int tvkTiffDotsPerInch(const TiffDirectory& directory, int tag)
{
    const double mostDots = 100000;
    const double dots = directory.ratio(tag);
    const bool perCentimetre = directory.number(TiffResolutionUnit, TiffPerInch) == TiffPerCentimetre;
    // A resolution of 118.11 per centimetre becomes 300 per inch. The cap comes before the
    // conversion so that the result fits an int; a missing tag gives 0.
    return int(std::min(perCentimetre ? dots * 2.54 : dots, mostDots) + 0.5);
}

int16_t tvkTiffOrigin(const TiffDirectory& directory)
{
    // Indexed by the orientation tag, whose values run from 1 to 8. Entry 0 catches an invalid
    // zero, larger values are caught by the bounds check below, and both count as upright.
    static const int origins[] = {0,
                                  0,
                                  OriginRight,
                                  OriginBottom | OriginRight,
                                  OriginBottom,
                                  OriginColumns,
                                  OriginColumns | OriginRight,
                                  OriginColumns | OriginBottom | OriginRight,
                                  OriginColumns | OriginBottom};
    const uint32_t orientation = directory.number(TiffOrientation, 1);
    return int16_t(orientation < sizeof origins / sizeof *origins ? origins[orientation] : 0);
}

TiffSamples tvkDescribeTiff(const TiffDirectory& directory, const _tiff_state& tiff, const char* formatName,
                            _ld_fileio* context, _ld_info* info)
{
    // Must come first, because the functions below add their bits to Flags and rely on the
    // defaults for whatever they don't set.
    LoadInfoInit(info);
    const TiffSamples samples = describeSamples(tiff, info);
    describeRows(tiff, samples, info);
    info->Origin = tvkTiffOrigin(directory);
    info->Xdpi = tvkTiffDotsPerInch(directory, TiffXResolution);
    info->Ydpi = tvkTiffDotsPerInch(directory, TiffYResolution);
    describeCompression(tiff, info);
    describeColours(tiff, info);
    describeFormat(directory, tiff, formatName, info);
    addFacts(directory, tiff, context);
    // Packed pixels have 0 channels, so the number of colours is needed too: one 1-bit sample
    // compares 1 with 1 and isn't reported. Five samples with RGB and alpha compare 5 with 4 and
    // are.
    if (tiff.SamplesPerPixel > std::max(samples.channels, tiff.colours()))
        context->PictureFlags |= tvkPictureHoldsMore;  // selections, or the bands of a satellite
    if (info->Origin)
        context->PictureFlags |= tvkPictureOrientationDone;
    return samples;
}
