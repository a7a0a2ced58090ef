/*
 * Holds the options for reading pictures and turns them into the parameter record for the
 * library's loader. One table ties keys, defaults and ranges to members and serves the
 * constructor, load() and save(). The setDefaultParams() that takes a path calls the one without,
 * which starts from the library's defaults and adds colour management for display, and then
 * adjusts the record by the file's name. The record may come to own copied strings on the way, so
 * it has to go through freeDefaultParams() after use.
 */
#include "app/core/settings/loadsettings.h"

#include <QFile>

#include "app/core/files/rawfiles.h"
#include "app/core/settings/settingshelper.h"
#include "app/core/settings/storedoption.h"

namespace {

typedef TVKLoadSettings Load;

// The highest mode of RAWFlag and RAWViewingFlag, and so also the upper end of their ranges below.
const int rawFullSize = 2;
const OptionRange gammaRange = {0.01, 99.99};
const OptionRange scalingRange = {0, 99.99};
const OptionRange sampleSides = {2, 999999};
const OptionRange sampleOffset = {0, 999999};

// Members missing from this table, such as estimateJPEGQuality and the progress callback, are
// neither read nor saved and rely on their initialisers in the class.
const QVector<StoredOption<Load>>& options()
{
    static const QVector<StoredOption<Load>> options = {
        {"useAlpha", &Load::useAlpha, true},
        {"useEmbeddedThumb", &Load::useEmbeddedThumb, true},
        {"useOrgIfSmaller", &Load::useOrgIfSmaller, false},
        {"useHighQuality", &Load::useHighQuality, true},
        {"useSharpen", &Load::useSharpen, false},
        {"sharpen", &Load::sharpen, 50, {0, 100}},
        {"useGamma", &Load::useGamma, false},
        {"gamma", &Load::gamma, 1.0, gammaRange},
        {"noReadError", &Load::noReadError, false},
        {"useEXIFRotation", &Load::useEXIFRotation, true},
        {"useEXIFDpi", &Load::useEXIFDpi, true},
        {"useICCProfile", &Load::useICCProfile, false},
        {"useSystemICC", &Load::useSystemICC, false},
        {"ICCRGBDefault", &Load::ICCRGBDefault, 0, {0, 255}},
        {"ICCCMYKDefault", &Load::ICCCMYKDefault, 1, {0, 255}},
        {"ICCIntent", &Load::ICCIntent, 1, {0, 3}},
        {"ICCBPC", &Load::ICCBPC, false},
        {"ICCProfile", &Load::ICCProfile, "", pathRange},
        {"ICCRGBDefaultProfile", &Load::ICCRGBDefaultProfile, "", pathRange},
        {"ICCCMYKDefaultProfile", &Load::ICCCMYKDefaultProfile, "", pathRange},
        {"composeWithTrans", &Load::composeWithTrans, false},
        {"composeWithAlpha", &Load::composeWithAlpha, false},
        {"PCDBase", &Load::PCDBase, 2, {0, 5}},
        {"GrobBpp", &Load::GrobBpp, 0, {0, 5}},
        {"DjVuMaxDpi", &Load::DjVuMaxDpi, false},
        {"WMFHighRes", &Load::WMFHighRes, false},
        {"PDFDpi", &Load::PDFDpi, 72, {5, 9999}},
        {"PDFPageSize", &Load::PDFPageSize, 0, {0, 13}},
        {"PDFCIE", &Load::PDFCIE, false},
        {"ICOIn32bits", &Load::ICOIn32bits, false},
        {"PDDPage", &Load::PDDPage, 0},
        {"RAWFlag", &Load::RAWFlag, rawFullSize, {0, rawFullSize}},
        {"RAWViewingFlag", &Load::RAWViewingFlag, 0, {0, rawFullSize}},
        {"RAWAutoBalance", &Load::RAWAutoBalance, true},
        {"RAWCameraBalance", &Load::RAWCameraBalance, false},
        {"RAWAutoBrightness", &Load::RAWAutoBrightness, true},
        {"RAWColorMatrix", &Load::RAWColorMatrix, true},
        {"RAWsRGB", &Load::RAWsRGB, true},
        {"RAWUseLibRaw", &Load::RAWUseLibRaw, false},
        {"RAWBrightness", &Load::RAWBrightness, 1.0, scalingRange},
        {"RAWRedScaling", &Load::RAWRedScaling, 1.0, scalingRange},
        {"RAWBlueScaling", &Load::RAWBlueScaling, 1.0, scalingRange},
        {"EXRGamma", &Load::EXRGamma, 2.2, gammaRange},
        {"HDRGamma", &Load::HDRGamma, 2.2, gammaRange},
        {"DPXInRGB", &Load::DPXInRGB, true},
        {"PSDFixAlpha", &Load::PSDFixAlpha, false},
        {"YUVWidth", &Load::YUVWidth, 720, sampleSides},
        {"YUVHeight", &Load::YUVHeight, 576, sampleSides},
        {"YUVOffset", &Load::YUVOffset, 0, sampleOffset},
        {"RAWBpp", &Load::RAWBpp, 24, {1, 64}},
        {"RAWWidth", &Load::RAWWidth, 256, sampleSides},
        {"RAWHeight", &Load::RAWHeight, 256, sampleSides},
        {"RAWOffset", &Load::RAWOffset, 0, sampleOffset},
        {"channelOrder", &Load::channelOrder, 0, {0, 1}},
        {"channelType", &Load::channelType, 0, {0, 10}},
        {"byteOrder", &Load::byteOrder, 0, {0, 1}},
        {"FITSMode", &Load::FITSMode, 0, {0, 6}},
        {"videoFrameP", &Load::videoFrameP, 0},
    };
    return options;
}

// In points, by PDFPageSize. The first is the document's own.
const struct {
    // PDFPageSize indexes this table, whose 14 entries match its range of 0 to 13. A new size has
    // to extend both, and one put in the middle would change the meaning of stored values.
    int16_t width, height;
} pageSizes[] = {{0, 0},     {792, 1224}, {2380, 3368}, {1684, 2380}, {1190, 1684}, {842, 1190}, {595, 842},
                 {421, 595}, {709, 1002}, {501, 709},   {1224, 792},  {612, 1008},  {612, 792},  {612, 792}};

// The copy comes from the library's allocator because freeDefaultParams() gives it back through
// tvkMemoryFree(). The extra byte holds the final zero, so a path of 10 bytes takes 11. The result
// is null for an empty path and also when the allocation fails.
char* copyOfPath(const QString& path)
{
    if (path.isEmpty())
        return nullptr;
    const QByteArray bytes = QFile::encodeName(path);
    char* const copy = static_cast<char*>(tvkMemoryAlloc(size_t(bytes.size()) + 1));
    return copy ? strcpy(copy, bytes) : nullptr;
}

bool holdsYuvSamples(const QString& path, int format)
{
    for (const char* const end : {".uyvy", ".uyvyi", ".yuv411", ".yuv422", ".yuv444"}) {
        if (path.endsWith(QLatin1String(end), Qt::CaseInsensitive))
            return true;
    }
    // The plain ".yuv" counts only while no reader is forced: "clip.yuv" is taken for samples with
    // format -1 but not with format 5, whereas "clip.uyvy" is with either.
    return format == -1 && path.endsWith(QLatin1String(".yuv"), Qt::CaseInsensitive);
}

}  // namespace

TVKLoadSettings::TVKLoadSettings()
{
    resetOptions(*this, options());
}

void TVKLoadSettings::load(const char* group, QSettings& store)
{
    const SettingsHelper open(store, group);
    readOptions(*this, options(), store);
    // This has to follow readOptions(), which may just have set the first two from the store. They
    // are still saved with the other options, but a stored true has no effect on the next load.
    useGamma = useSharpen = correctThumbnailAspect = false;
}

void TVKLoadSettings::save(const char* group, QSettings& store) const
{
    const SettingsHelper open(store, group);
    writeOptions(*this, options(), store);
}

void TVKLoadSettings::setDefaultParams(TVK_LOAD_PARAMS& params, int format, bool forDisplay) const
{
    // The library's defaults must come first, as they would undo options set before them.
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(format);
    // The flags are assigned here and only added to afterwards, so anything that adds a flag has
    // to run after this line.
    params.Flags = tvkLoadComments;
    if (noReadError)
        params.Flags |= tvkLoadDamaged;
    if (estimateJPEGQuality)
        params.Flags |= tvkLoadJpegQuality;

    params.PcdBase = uint8_t(PCDBase);
    // The option counts from 0 and the library's field from 1, so the range 0 to 5 becomes 1 to 6.
    params.GrobBpp = uint8_t(GrobBpp + 1);
    params.Width = RAWWidth;
    params.Height = RAWHeight;
    params.BitsPerPixel = RAWBpp;
    params.ChannelOrder = int16_t(channelOrder);
    params.ChannelType = int16_t(channelType);
    params.ByteOrder = int16_t(byteOrder);

    params.DjVuMaxDpi = DjVuMaxDpi;
    params.PngComposeWithTransparency = composeWithTrans;
    params.PngComposeWithAlpha = composeWithAlpha;
    params.WMFHighResolution = WMFHighRes;
    params.IcoIn32bits = ICOIn32bits;
    params.DpxInRgb = DPXInRGB;
    params.PsdFixAlpha = PSDFixAlpha;
    params.FitsMode = uint8_t(FITSMode);
    params.EXRGamma = EXRGamma;
    params.HDRGamma = HDRGamma;

    params.CameraRawAutomaticBalance = RAWAutoBalance;
    params.CameraRawCameraBalance = RAWCameraBalance;
    params.CameraRawAutoBright = RAWAutoBrightness;
    params.CameraRawUseColorMatrix = RAWColorMatrix;
    params.CameraRawSrgb = RAWsRGB;
    params.CameraRawUseLibRaw = RAWUseLibRaw;
    params.CameraRawGamma = 1;
    params.CameraRawBrightness = RAWBrightness;
    params.CameraRawRedScaling = RAWRedScaling;
    params.CameraRawBlueScaling = RAWBlueScaling;

    // The member is public and can be set without passing the range in the table, so the index is
    // checked again. A value of 6 gives 595 by 842 points; 14 or -1 falls back to entry 0, the
    // document's own size.
    const bool isPageSize = PDFPageSize >= 0 && PDFPageSize < int(std::size(pageSizes));
    const auto& page = pageSizes[isPageSize ? PDFPageSize : 0];
    // The range of PDFDpi ends at 9999, which fits into 16 bits.
    params.PostscriptDpi = int16_t(PDFDpi);
    params.PostscriptWidth = page.width;
    params.PostscriptHeight = page.height;
    params.PostscriptUseCIE = PDFCIE;

    // Other loads, such as those whose pixels are to be saved again, do not get the user's colour
    // conversion.
    if (forDisplay)
        setColourManagement(params);
}

void TVKLoadSettings::setColourManagement(TVK_LOAD_PARAMS& params) const
{
    // With profiles switched off the record is left as it was, and no strings are allocated.
    if (!useICCProfile)
        return;
    params.IccFlags |= tvkIccCmykToRgb | tvkIccToProfile;
    params.IccDefault = int16_t(ICCRGBDefault);
    params.IccDefaultCmyk = int16_t(ICCCMYKDefault);
    params.IccIntent = int16_t(ICCIntent);
    params.IccBlackPointCompensation = ICCBPC;
    // These assignments replace the pointers without freeing what they held, which is why the
    // record must not own strings yet.
    params.IccProfile = copyOfPath(ICCProfile);
    params.IccDefaultProfile = copyOfPath(ICCRGBDefaultProfile);
    params.IccDefaultCmykProfile = copyOfPath(ICCCMYKDefaultProfile);
}

void TVKLoadSettings::setDefaultParams(const QString& path, TVK_LOAD_PARAMS& params, int format,
                                       bool forDisplay) const
{
    // The general parameters go in first, because the steps below replace the size for some files
    // and add to the flags. Offset is set only in this overload.
    setDefaultParams(params, format, forDisplay);
    params.Offset = RAWOffset;
    // For "a.uyvy" and the default options, the size 256 by 256 from the raw sample options is
    // replaced by 720 by 576.
    if (holdsYuvSamples(path, format)) {
        params.Width = YUVWidth;
        params.Height = YUVHeight;
        params.Offset = YUVOffset;
    }
    // By default a display load uses mode 0, the embedded preview, and any other load mode 2, the
    // full size.
    cameraRAWSetParams(path, forDisplay ? RAWViewingFlag : RAWFlag, params);
}

void TVKLoadSettings::cameraRAWSetParams(const QString& path, int mode, TVK_LOAD_PARAMS& params)
{
    // Full size is requested whatever the file's name, so the check for a camera raw file is
    // needed only for the reduced modes.
    if (mode == rawFullSize) {
        params.CRAWHighResolution = 1;
        return;
    }
    if (!TVK::isRawFile(path))
        return;
    // Modes 0 and 1 both ask for a fast, reduced load; mode 0 also allows the embedded preview in
    // its place.
    params.Flags |= tvkLoadFast | tvkLoadReduced;
    if (mode == 0)
        params.UseEmbeddedThumbnail = tvkThumbnailUse;
}

// The pointers keep their old values afterwards, so the record must not be used for another load
// before it is filled again. A plain copy of a record shares its strings, and only one of the two
// may be freed.
void TVKLoadSettings::freeDefaultParams(TVK_LOAD_PARAMS& params)
{
    tvkMemoryFree(params.IccProfile);
    tvkMemoryFree(params.IccDefaultProfile);
    tvkMemoryFree(params.IccDefaultCmykProfile);
}
