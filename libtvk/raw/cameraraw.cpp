// Camera raw files. LibRaw reads their headers. Our decoders and stages develop them; LibRaw does that only
// for files that we have no decoder for, or when the caller wants it.
#include "libtvk/raw/cameraraw.h"

#include "libtvk/core/beside/beside.h"
#include "libtvk/raw/foveon/x3f.h"
#include "libtvk/raw/libraw/librawfile.h"
#include "libtvk/raw/options.h"

namespace {

// Runs only when our own stages develop the file, and must come before RAW::decode, which derives
// the shrinking from half_resolution.
void setOptions(RAW& raw)
{
    const TVK_LOAD_PARAMS& params = raw.load_context->Params;
    const RawOptions options(params);
    raw.half_resolution = options.halfSize;
    raw.quick = params.Flags & tvkLoadReduced;
    raw.auto_balance = params.CameraRawAutomaticBalance;
    raw.camera_balance = params.CameraRawCameraBalance;
    raw.red_scaling = options.redScaling;
    raw.blue_scaling = options.blueScaling;
    raw.highlight_mode = options.highlightMode;
    raw.brightness = options.brightness;
    raw.fixed_brightness = !params.CameraRawAutoBright;
    // In this mode only gamma_params is filled; the curve table stays untouched and the range of 0
    // is not used.
    raw.gamma_curve(options.gammaPower, options.gammaSlope, RAW::Gamma::Parameters, 0);
}

// False if it is not a camera raw file.
bool identify(_tvk_iostream_* stream, LibRawFile& library, RAW& raw)
{
    // X3F files are tried first and leave the library unopened. findPreview later relies on that
    // to tell which of the two recognised the file.
    if (identifyX3f(stream, raw))
        return true;
    if (!library.open())
        return false;
    library.identify(raw);
    return true;
}

RawPreview findPreview(_tvk_iostream_* stream, LibRawFile& library, const RAW& raw)
{
    return library.isOpen() ? library.preview() : x3fPreview(stream, raw);
}

// With tvkLoadDamaged, the decoded part of a damaged file is delivered before the error is reported.
short developOurselves(_tvk_iostream_* stream, RAW& raw)
{
    RAW::require(raw.raw_decoder, "This kind of sensor data is not supported");
    // Taken before decoding, because RAW::decode may round odd sides up for decoders that fill
    // even ones.
    RAW::Size fullSize = raw.developed_size();
    // The sizes and offsets come straight from the file, so they are checked before anything is
    // allocated or read by them.
    raw.check_description(stream->Size);
    raw.open_input(stream);
    const char* const damage = raw.decode();
    // Damage ends the loading here, unless the caller accepts damaged files and some sensor data
    // were decoded. In that case the reason is kept until the picture has been delivered.
    if (damage && !(raw.load_context->Params.Flags & tvkLoadDamaged && raw.has_sensor_data()))
        throw RawDamage{damage};
    raw.develop();
    if (raw.three_layer)  // without a valid calibration the picture is not trimmed
        fullSize = {raw.width, raw.height};
    // Errors in up to one percent of the sensor's pixels do not count as damage in RAW::decode,
    // but the picture is still marked as incomplete.
    if (raw.data_errors > 0 || raw.ran_out)
        raw.load_context->PictureFlags |= tvkPictureIncomplete;
    if (const short stop = deliverDeveloped(raw, fullSize))
        return stop;
    // Comes after the delivery, so the caller has the picture although LoadCrw2 reports the file
    // as corrupt. A failed delivery has already returned its own code.
    RAW::require(!damage, damage);
    return tvkOk;
}

// The order matters: recognise the file, check its geometry, deliver metadata, and then take the
// first way that applies: facts only, the embedded preview, LibRaw, or our own decoders.
short LoadCameraRawData(_tvk_iostream_* stream, _ld_fileio* context)
{
    const auto raw = std::make_unique<RAW>(context);
    LibRawFile library(stream, context);
    if (!identify(stream, library, *raw))
        return tvkNotRecognised;
    raw->check_geometry();
    // Set only once the file is known to be raw, because the context must stay unchanged for other
    // readers otherwise.
    context->PictureFlags |= tvkPictureFiner | tvkPictureOrientationDone;
    const TVK_LOAD_PARAMS& params = context->Params;
    if (params.Flags & tvkLoadMetadata)
        library.metadata().deliver(*raw);

    // Without a bitmap the caller wants only the facts about the picture, so nothing is decoded.
    // On request, the size is that of the embedded preview.
    if (!context->Bitmap) {
        const bool ofPreview = params.Flags & tvkLoadRawPreviewFacts;
        return deliverFacts(*raw,
                            ofPreview ? previewSize(*raw, findPreview(stream, library, *raw)) : std::nullopt);
    }
    // If no preview can be delivered, the result is empty and the sensor data are developed after
    // all.
    if (params.Flags & tvkLoadReduced && params.UseEmbeddedThumbnail)
        if (const std::optional<short> result = deliverPreview(*raw, findPreview(stream, library, *raw)))
            return *result;
    if (raw->lacks_corrections)
        context->PictureFlags |= tvkPictureHoldsMore;
    // LibRaw needs both the ability to develop this file and a reason to: no decoder of ours, or
    // an option that asks for it. If it cannot and we have no decoder either, developOurselves
    // refuses the file.
    if (library.canDevelop() && (!raw->raw_decoder || RawOptions(params).usesLibRaw))
        return library.LoadRawWithLibRaw(*raw);
    setOptions(*raw);
    return developOurselves(stream, *raw);
}

short LoadCrw(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadCrw2(stream, context);
}

}  // namespace

// Once a file is known to be raw, no failure may return tvkNotRecognised: format detection would continue,
// and another reader would mistake the thumbnail for the picture.
short LoadCrw2(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Turns the exceptions of the decoders and stages into return codes. Only these two types are
    // caught here; others, such as a failed allocation, travel on to the caller.
    try {
        return LoadCameraRawData(stream, context);
    } catch (const RawStop&) {
        return tvkStopped;
    } catch (const RawDamage& damage) {
        tvkSetText(context->ErrorText, damage.reason);
        return tvkCorrupt;
    }
}

// Their previews lie before and behind the sensor data.
static _tvk_format rawRow(const char* name, const char* description, const char* extensions)
{
    // LoadCrw2 is the reader of every row unless a row sets another, as the first one below does.
    return formatRow(name, description, extensions).reads(LoadCrw2).looksBeside(tvkArchiveBeside);
}

// A const object at namespace scope would be visible in this file only; `extern` lets the format
// tables elsewhere link to it.
extern const FormatRows cameraRawFormats = {
    rawRow("crw", "Canon PowerShot", "crw").reads(LoadCrw),
    rawRow("cr2", "Canon RAW 2", "cr2"),
    rawRow("cr3", "Canon RAW 3", "cr3"),
    rawRow("dng", "Digital Negative", "dng"),
    rawRow("qtk", "Apple QuickTake RAW", "qtk"),
    rawRow("erf", "Epson RAW", "erf"),
    rawRow("raf", "Fuji RAW", "raf"),
    rawRow("3fr", "Hasselblad RAW", "3fr"),
    rawRow("fff", "Imacon/Hasselblad RAW", "fff"),
    rawRow("dcr", "Kodak Pro RAW", "dcr"),
    rawRow("kdc2", "Kodak DC RAW", "kdc"),
    rawRow("k25b", "Kodak DC25 RAW", "k25"),
    rawRow("mos", "Leaf RAW", "mos"),
    rawRow("rwl", "Leica RAW", "rwl"),
    rawRow("mef", "Mamiya RAW", "mef"),
    rawRow("mrw", "Minolta RAW", "mrw"),
    rawRow("mdc", "Minolta RD175 RAW", "mdc"),
    rawRow("nef", "Nikon RAW", "nef"),
    rawRow("nrw", "Nikon Coolpix RAW", "nrw"),
    rawRow("orf", "Olympus RAW", "orf"),
    rawRow("ori", "Olympus RAW (original shot)", "ori"),
    rawRow("rw2", "Panasonic RAW", "rw2"),
    rawRow("pef", "Pentax RAW", "pef"),
    rawRow("iiq", "Phase One RAW", "iiq"),
    rawRow("rdc", "Rollei RAW", "rdc"),
    rawRow("srw", "Samsung RAW", "srw"),
    rawRow("x3f", "Sigma RAW", "x3f"),
    rawRow("arw", "Sony RAW", "arw"),
    rawRow("sr2", "Sony RAW 2", "sr2"),
    rawRow("srf", "Sony DSC RAW", "srf"),
    rawRow("raw2", "Camera RAW", "raw"),
};
