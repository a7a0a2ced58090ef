// Writes JPEG XR through jxrlib.
#include <algorithm>
#include <memory>

#include "libtvk/formats/jpegxr/jpegxr.h"

// The library's header comes last: it defines macros under common names.
#define __ANSI__
#include <JXRGlue.h>
#undef min
#undef max

namespace {

// Release takes the address of a pointer; that of the parameter will do, as the unique_ptr gives
// up its own.
struct Release {
    void operator()(PKImageEncode* encoder) const { encoder->Release(&encoder); }
};
typedef std::unique_ptr<PKImageEncode, Release> Encoder;

// The state holds the stream that viewOf stored there, so these callbacks work on views made by
// viewOf.
FILE* fileOf(WMPStream* stream)
{
    return static_cast<_tvk_iostream_*>(stream->state.pvObj)->File;
}

ERR resultOf(bool good)
{
    return good ? WMP_errSuccess : WMP_errFileIO;
}

// jxrlib's view of an open file.
WMPStream viewOf(_tvk_iostream_* stream)
{
    WMPStream view = {};
    view.state.pvObj = stream;
    // The file stays open, because it belongs to the code that called writePicture; this merely
    // drops the library's pointer to the view.
    view.Close = [](WMPStream** closed) -> ERR {
        *closed = nullptr;
        return WMP_errSuccess;
    };
    view.EOS = [](WMPStream* me) -> Bool { return feof(fileOf(me)) != 0; };
    view.Read = [](WMPStream* me, void* data, size_t size) -> ERR {
        return resultOf(fread(data, 1, size, fileOf(me)) == size);
    };
    view.Write = [](WMPStream* me, const void* data, size_t size) -> ERR {
        return resultOf(fwrite(data, 1, size, fileOf(me)) == size);
    };
    view.SetPos = [](WMPStream* me, size_t position) -> ERR {
        // fseeko returns 0 on success, hence the negation.
        return resultOf(!fseeko(fileOf(me), off_t(position), SEEK_SET));
    };
    view.GetPos = [](WMPStream* me, size_t* position) -> ERR {
        const off_t at = ftello(fileOf(me));
        *position = size_t(at);
        // After a failed ftello the position is meaningless, and the error result tells the
        // library so.
        return resultOf(at >= 0);
    };
    return view;
}

// Quantisers for each channel and band, one row per quality step of 0.1, lowest first. The tables and their
// names are those of jxrlib's own encoder: for full and for subsampled chroma.
struct Quantisers {
    // Luma and the two chroma channels, first for the lower bands and then, as the Detail fields,
    // for the high-pass band.
    U8 light, u, v, lightDetail, uDetail, vDetail;
};
const Quantisers DPK_QPS_8[] = {
    {67, 79, 86, 72, 90, 98}, {59, 74, 80, 64, 83, 89}, {53, 68, 75, 57, 76, 83}, {49, 64, 71, 53, 70, 77},
    {45, 60, 67, 48, 67, 74}, {40, 56, 62, 42, 59, 66}, {33, 49, 55, 35, 51, 58}, {27, 44, 49, 28, 45, 50},
    {20, 36, 42, 20, 38, 44}, {13, 27, 34, 13, 28, 34}, {7, 17, 21, 8, 17, 21},   {2, 5, 6, 2, 5, 6},
};
const Quantisers DPK_QPS_420[] = {
    {66, 65, 70, 72, 72, 77}, {59, 58, 63, 64, 63, 68}, {52, 51, 57, 56, 56, 61}, {48, 48, 54, 51, 50, 55},
    {43, 44, 48, 46, 46, 49}, {37, 37, 42, 38, 38, 43}, {26, 28, 31, 27, 28, 31}, {16, 17, 22, 16, 17, 21},
    {10, 11, 13, 10, 10, 13}, {5, 5, 6, 5, 5, 6},       {2, 2, 3, 2, 2, 2},
};

// A format set in the parameters wins at any quality. Otherwise chroma is subsampled below quality
// 50, and 50 itself already gets full chroma.
COLORFORMAT chooseColours(const TVK_SAVE_PARAMS& params, double quality)
{
    if (params.JxrColorFormat == 1)
        return YUV_422;
    if (params.JxrColorFormat == 2)
        return YUV_420;
    return quality < 0.5 ? YUV_420 : YUV_444;
}

// Needs cfColorFormat to be set, as it selects the table. The quality is a fraction from 0; from 1
// on, the index stays at 1.
void setQuality(double quality, CWMIStrCodecParam* coding)
{
    coding->uiDefaultQPIndex = 1;
    if (quality >= 1)
        return;  // lossless
    const bool full = coding->cfColorFormat == YUV_444;
    // The table for full chroma has 12 rows, one more than the other. Stretching the top range
    // from 0.8 to 1 up to 1.1 brings the last row into use; quality 0.99 becomes 1.085 and blends
    // rows 10 and 11.
    if (full && quality > 0.8)
        quality = 0.8 + (quality - 0.8) * 1.5;
    // Quality 0.85 with full chroma becomes 0.875, so step is 8 and next is 0.75. The luma index
    // is then 20 * 0.25 + 13 * 0.75 = 14.75, rounded to 15. As quality is below 1, step + 1 stays
    // inside the subsampled table too, at most at row 10.
    const int step = int(10 * quality);
    const double next = 10 * quality - step;
    const Quantisers *const low = (full ? DPK_QPS_8 : DPK_QPS_420) + step, *const high = low + 1;
    const auto blend = [=](U8 Quantisers::*part) {
        return U8(0.5 + low->*part * (1 - next) + high->*part * next);
    };
    coding->uiDefaultQPIndex = blend(&Quantisers::light);
    coding->uiDefaultQPIndexU = blend(&Quantisers::u);
    coding->uiDefaultQPIndexV = blend(&Quantisers::v);
    coding->uiDefaultQPIndexYHP = blend(&Quantisers::lightDetail);
    coding->uiDefaultQPIndexUHP = blend(&Quantisers::uDetail);
    coding->uiDefaultQPIndexVHP = blend(&Quantisers::vDetail);
}

CWMIStrCodecParam describeCoding(const TVK_SAVE_PARAMS& params, int width, bool alpha)
{
    const int blockWidth = 16;
    // Negative qualities count as 0, and those of 100 or more reach the lossless case of
    // setQuality.
    const double quality = std::max<int>(params.Quality, 0) / 100.0;
    CWMIStrCodecParam coding = {};
    coding.cfColorFormat = chooseColours(params, quality);
    coding.bdBitDepth = BD_LONG;
    coding.bfBitstreamFormat = FREQUENCY;
    coding.bProgressiveMode = TRUE;
    // With subsampled chroma, two levels of overlap need two macroblocks in a row.
    const bool isNarrow = width <= blockWidth && coding.cfColorFormat != YUV_444;
    // At width 16 with 4:2:0 a filter of 2 is lowered to one level; at width 17 a row has two
    // macroblocks and it stays.
    coding.olOverlap = OVERLAP(std::min<int>(params.JxrFilter, isNarrow ? OL_ONE : OL_TWO));
    coding.sbSubband = SB_ALL;
    coding.uAlphaMode = alpha ? 2 : 0;
    // The same index that setQuality uses for lossless coding, so transparency keeps its exact
    // values at any quality.
    coding.uiDefaultQPIndexAlpha = 1;
    // Comes after the choice of colour format, which decides on the quantiser table.
    setQuality(quality, &coding);
    return coding;
}

// Depths other than 32 and 24 count as 8-bit grey, which fits the types that JpegXRGetFormat
// accepts.
const PKPixelFormatGUID& pixelFormat(int bits)
{
    return bits == 32   ? GUID_PKPixelFormat32bppRGBA
           : bits == 24 ? GUID_PKPixelFormat24bppRGB
                        : GUID_PKPixelFormat8bppGray;
}

// A missing or negative resolution is written as 96 dpi.
float resolution(int dpi)
{
    return dpi > 0 ? float(dpi) : 96;
}

// The target must outlive this call's encoder, which is released on return and may still use its
// stream then.
short encode(WMPStream* target, const _sv_fileio& context, const _sv_info& info)
{
    PKImageEncode* created = nullptr;
    if (PKCodecFactory_CreateCodec(&IID_PKImageWmpEncode, reinterpret_cast<void**>(&created)) !=
        WMP_errSuccess)
        return tvkNoMemory;
    const Encoder encoder(created);
    CWMIStrCodecParam coding = describeCoding(context.Params, context.Width, info.BitsPerPlane == 32);
    if (created->Initialize(created, target, &coding, sizeof coding) != WMP_errSuccess)
        return tvkWriteError;
    // The encoder keeps separate parameters for the alpha plane, so its index is set there, once
    // Initialize has succeeded.
    created->WMP.wmiSCP_Alpha.uiDefaultQPIndex = coding.uiDefaultQPIndexAlpha;
    // The order matters: format and size have to be known before WritePixels codes the rows. The
    // first failure skips the remaining calls.
    const bool written = created->SetPixelFormat(created, pixelFormat(info.BitsPerPlane)) == WMP_errSuccess &&
                         created->SetSize(created, context.Width, context.Height) == WMP_errSuccess &&
                         created->SetResolution(created, resolution(context.Xdpi),
                                                resolution(context.Ydpi)) == WMP_errSuccess &&
                         created->WritePixels(created, U32(context.Height), info.Buffer,
                                              U32(info.BytesPerPlane)) == WMP_errSuccess;
    return written ? tvkOk : tvkWriteError;
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "JPEG-XR Format");
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    // One block spans the whole picture, so the single WriteBlock below fills Buffer with all the
    // rows that encode hands over in one call.
    info.RowsPerBlock = context->Height;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    if (const short stop = WriteBlock(context, 0, context->Height))
        return stop;
    WMPStream target = viewOf(stream);
    return encode(&target, *context, info);
}

}  // namespace

short SaveJpegXR(const char* path, _sv_fileio* context)
{
    // An empty path is refused before tvkWriteFile is asked for a file.
    return *path ? tvkWriteFile(path, context, writePicture) : short(tvkNotRecognised);
}

void JpegXRGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkTypeGrey, tvkThreeByteTypes, tvkFourByteTypes});
}
