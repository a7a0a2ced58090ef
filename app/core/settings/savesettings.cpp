/*
 * Keeps one table that ties each option of TVKSaveSettings to its key, default, range and script
 * name, and drives the transfers from it. The constructor resets from the table, load and save go
 * through it to a settings group, the multi-page pair picks a subset under prefixed keys, and the
 * export and import methods match its script names. A new option therefore needs a member in the
 * class and a row here; the multi-page subset has its own list of keys.
 */
#include "app/core/settings/savesettings.h"

#include <cstring>

#include "app/core/settings/settingshelper.h"
#include "app/core/settings/storedoption.h"
#include "app/core/settings/tvksettings.h"
#include "libtvk/api/formats.h"

namespace {

typedef TVKSaveSettings Save;

const char keepOptions[] = "formats_settings";  // stored in scripts as if it were a format

const OptionRange percent = {0, 100};
const OptionRange kilobytes = {0, 99999999};
const OptionRange quantiser = {0, 63};

// Scripts store each option under its format and its own script name, in the order of this table.
struct SaveOption : StoredOption<Save> {
    // Must match the library's short name exactly, as exported and importFormat compare the text;
    // keepOptions takes the place of such a name for the metadata rows.
    const char* format;
    const char* scriptName;
};

// The table is built on the first call, so it is ready even for an object constructed during
// static initialisation, and later calls return the same one.
const QVector<SaveOption>& options()
{
    // A row gives key, member, default and range, then format and script name. The ranges matter
    // to setDefaultParams, which casts to narrow types: JP2KRatio stops at INT16_MAX and so fits
    // its int16_t. Renaming a key loses the values stored under the old one.
    static const QVector<SaveOption> options = {
        {{"addExtensionIfNeeded", &Save::addExtensionIfNeeded, true}, "", ""},
        {{"keepOriginalDate", &Save::keepOriginalDate, true}, "", ""},
        {{"keepEXIF", &Save::keepEXIF, true, {}}, keepOptions, "keepEXIF"},
        {{"keepICC", &Save::keepICC, true, {}}, keepOptions, "keepICC"},
        {{"keepIPTC", &Save::keepIPTC, true, {}}, keepOptions, "keepIPTC"},
        {{"keepXMP", &Save::keepXMP, true, {}}, keepOptions, "keepXMP"},

        {{"JPEGQuality", &Save::JPEGQuality, 80, percent}, "jpeg", "quality"},
        {{"JPEGProgressive", &Save::JPEGProgressive, false}, "jpeg", "progressive"},
        {{"JPEGOptimizeHuffmanTable", &Save::JPEGOptimizeHuffmanTable, false}, "jpeg", "optimizeHuffman"},
        {{"JPEGRebuildThumb", &Save::JPEGRebuildThumb, true}, "jpeg", "rebuildThumb"},
        {{"useOriginalJPEGQuality", &Save::useOriginalJPEGQuality, false}, "jpeg", "orgQuality"},
        {{"JPEGDCTMethod", &Save::JPEGDCTMethod, 0, {0, 2}}, "jpeg", "DCTMethod"},
        {{"JPEGSubSampling", &Save::JPEGSubSampling, 0, {0, 2}}, "jpeg", "subSampling"},
        {{"JPEGSmoothFactor", &Save::JPEGSmoothFactor, 0, percent}, "jpeg", "smoothFactor"},

        {{"WebPMethod", &Save::WebPMethod, 0, {0, 2}}, "webp", "method"},
        {{"WebPQuality", &Save::WebPQuality, 80, percent}, "webp", "quality"},
        {{"WebPFileSize", &Save::WebPFileSize, 128u, kilobytes}, "webp", "filesize"},
        {{"WebPCompress", &Save::WebPCompress, 4, {0, 6}}, "webp", "compress"},
        {{"WebPStrength", &Save::WebPStrength, 60, percent}, "webp", "strength"},
        {{"WebPSharpness", &Save::WebPSharpness, 0, {0, 7}}, "webp", "sharpness"},
        {{"WebPPreset", &Save::WebPPreset, 0, {0, 5}}, "webp", "preset"},
        {{"WebPSharpYuv", &Save::WebPSharpYuv, false}, "webp", "sharpyuv"},

        {{"AvifCodec", &Save::AvifCodec, 0, {0, 1}}, "avif", "codec"},
        {{"AvifFormat", &Save::AvifFormat, 0, {0, 2}}, "avif", "format"},
        {{"AvifSpeed", &Save::AvifSpeed, 5, {0, 10}}, "avif", "speed"},
        {{"AvifColorLossless", &Save::AvifColorLossless, true}, "avif", "colorLossless"},
        {{"AvifColorMin", &Save::AvifColorMin, 0, quantiser}, "avif", "colorMin"},
        {{"AvifColorMax", &Save::AvifColorMax, 63, quantiser}, "avif", "colorMax"},
        {{"AvifAlphaLossless", &Save::AvifAlphaLossless, true}, "avif", "alphaLossless"},
        {{"AvifAlphaMin", &Save::AvifAlphaMin, 0, quantiser}, "avif", "alphaMin"},
        {{"AvifAlphaMax", &Save::AvifAlphaMax, 63, quantiser}, "avif", "alphaMax"},

        {{"JpegXRQuality", &Save::JpegXRQuality, 80, percent}, "jxr", "quality"},
        {{"JpegXRColorFormat", &Save::JpegXRColorFormat, 0, {0, 2}}, "jxr", "colorFormat"},
        {{"JpegXRFilter", &Save::JpegXRFilter, 0, {0, 2}}, "jxr", "filter"},
        {{"JpegXLQuality", &Save::JpegXLQuality, 80, percent}, "jpegxl", "quality"},
        {{"JpegXLLossless", &Save::JpegXLLossless, true}, "jpegxl", "lossless"},
        {{"JpegXLEffort", &Save::JpegXLEffort, 7, {0, 9}}, "jpegxl", "effort"},
        {{"HeicQuality", &Save::HeicQuality, 80, percent}, "heic", "quality"},

        {{"PNGCompressionLevel", &Save::PNGCompressionLevel, 6, {0, 9}}, "png", "level"},
        {{"PNGInterlaced", &Save::PNGInterlaced, false}, "png", "interlaced"},
        {{"PNGFilter", &Save::PNGFilter, 0, {0, 5}}, "png", "filter"},
        {{"GIFInterlaced", &Save::GIFInterlaced, false}, "gif", "interlaced"},
        {{"GIF87aHeader", &Save::GIF87aHeader, false}, "gif", "hdr87a"},
        {{"IFFCompress", &Save::IFFCompress, false}, "iff", "compress"},
        {{"PCXCompress", &Save::PCXCompress, false}, "pcx", "compress"},
        {{"TGACompress", &Save::TGACompress, false}, "tga", "compress"},
        {{"TGABottomUp", &Save::TGABottomUp, false}, "tga", "bottomUp"},
        {{"SOFTCompress", &Save::SOFTCompress, true}, "soft", "compress"},
        {{"SGICompress", &Save::SGICompress, true}, "sgi", "compress"},
        {{"BMPCompress", &Save::BMPCompress, false}, "bmp", "compress"},
        {{"OS2Header", &Save::OS2Header, false}, "bmp", "hdrOS2"},
        {{"HP49Header", &Save::HP49Header, false}, "", ""},
        {{"PPMInAscii", &Save::PPMInAscii, false}, "", ""},

        {{"TIFFCompress", &Save::TIFFCompress, 0, {0, 5}}, "tiff", "compress"},
        {{"TIFFQuality", &Save::TIFFQuality, 80, percent}, "tiff", "quality"},
        {{"TIFFBinaryCompress", &Save::TIFFBinaryCompress, 0, {0, 6}}, "tiff", "compressBW"},
        {{"TIFFOnlyOneStrip", &Save::TIFFOnlyOneStrip, false}, "tiff", "oneStrip"},
        {{"DPXMsbf", &Save::DPXMsbf, false}, "", ""},
        {{"DPXInRGB", &Save::DPXInRGB, true}, "", ""},
        {{"PDFColorCompress", &Save::PDFColorCompress, 0, {0, 4}}, "pdf", "compress"},
        {{"PDFGreyscaleCompress", &Save::PDFGreyscaleCompress, 0, {0, 4}}, "pdf", "compressGrey"},
        {{"PDFBinaryCompress", &Save::PDFBinaryCompress, 0, {0, 4}}, "pdf", "compressBW"},
        {{"PDFJpegQuality", &Save::PDFJpegQuality, 80, percent}, "pdf", "quality"},
        {{"JP2KMode", &Save::JP2KMode, 0, {0, 3}}, "jp2", "mode"},
        {{"JP2KQuality", &Save::JP2KQuality, 80, percent}, "jp2", "quality"},
        {{"JP2KRatio", &Save::JP2KRatio, 4, {0, INT16_MAX}}, "jp2", "ratio"},
        {{"JP2KFileSize", &Save::JP2KFileSize, 100u, kilobytes}, "jp2", "fileSize"},

        {{"RAWOffset", &Save::RAWOffset, 0, {0, 999999}}, "", ""},
        {{"channelOrder", &Save::channelOrder, 0, {0, 1}}, "", ""},
        {{"channelType", &Save::channelType, 0, {0, 10}}, "", ""},
    };
    return options;
}

bool isForMultiPage(const SaveOption& option)
{
    // Keys are compared as text with those of the table, so a key renamed there has to be renamed
    // here, or the option silently leaves the subset.
    static const QVector<QByteArray> keys = {
        "addExtensionIfNeeded", "keepOriginalDate",   "PCXCompress",      "TIFFCompress",
        "TIFFQuality",          "TIFFBinaryCompress", "TIFFOnlyOneStrip", "PDFBinaryCompress",
        "PDFGreyscaleCompress", "PDFColorCompress",   "PDFJpegQuality",
    };
    return keys.contains(option.key);
}

// TIFFQuality becomes __TIFFQuality, so both sets of values can live in one group without
// overwriting each other.
QString multiPageKey(const SaveOption& option)
{
    return QString("__") + option.key;
}

// Collects the rows of one format into a pair of format name and values. A name that matches no
// row gives a pair with that name and an empty list.
Save::FormatOptions exported(const Save& settings, const char* format)
{
    Save::FormatOptions result = {format, {}};
    for (const SaveOption& option : options()) {
        if (!strcmp(option.format, format))
            result.second[option.scriptName] = optionValue(settings, option);
    }
    return result;
}

}  // namespace

// The members have no initialisers, so one without a row would stay undefined here.
TVKSaveSettings::TVKSaveSettings()
{
    resetOptions(*this, options());
}

void TVKSaveSettings::load(const char* group, QSettings& store)
{
    // Holds the group open until the end of the method; without a named variable it would close
    // before the options are read.
    const SettingsHelper open(store, group);
    readOptions(*this, options(), store);
    // Passes the choice on to the load options, as fillJpeg can reuse a source quality only if one
    // is known. Has to follow readOptions, which sets the member.
    MySingleton<TVKSettings>::instance().load.estimateJPEGQuality = useOriginalJPEGQuality;
}

void TVKSaveSettings::save(const char* group, QSettings& store) const
{
    const SettingsHelper open(store, group);
    writeOptions(*this, options(), store);
}

// Changes just the options of the subset. The caller opens the group, unlike in load; a key
// missing from the store reaches setOption as an invalid QVariant.
void TVKSaveSettings::loadForMultiPage(QSettings& store)
{
    for (const SaveOption& option : options()) {
        if (isForMultiPage(option))
            setOption(*this, option, store.value(multiPageKey(option)));
    }
}

void TVKSaveSettings::saveForMultiPage(QSettings& store) const
{
    for (const SaveOption& option : options()) {
        if (isForMultiPage(option))
            store.setValue(multiPageKey(option), optionValue(*this, option));
    }
}

TVKSaveSettings::FormatOptions TVKSaveSettings::exportFormat(int format) const
{
    const char* const shortName = tvkFormatGetName(format);
    return shortName ? exported(*this, shortName) : FormatOptions();
}

QList<TVKSaveSettings::FormatOptions> TVKSaveSettings::exportAll() const
{
    QList<FormatOptions> all;
    for (int format = 0; format < tvkCount(); ++format) {
        // Formats whose options have no dialog, such as iff or sgi, are left out here, though
        // exportFormat still returns them.
        if (hasSettings(format))
            all.append(exportFormat(format));
    }
    // The metadata options belong to no library format, so the loop cannot reach them and they are
    // added at the end.
    all.append(exported(*this, keepOptions));
    return all;
}

// The result tells whether the name is known, not whether a value was set: jpeg with an empty list
// returns true and changes nothing. It accepts the entries of exportAll, including the one for
// metadata.
bool TVKSaveSettings::importFormat(const QString& shortName, const ParamList& list)
{
    bool isKnown = false;
    for (const SaveOption& option : options()) {
        if (shortName.isEmpty() || shortName != QLatin1String(option.format))
            continue;
        isKnown = true;
        // A parameter missing from the list keeps its present value, so a script can set a single
        // option.
        if (const QVariant* const value = list.find(option.scriptName))
            setOption(*this, option, *value);
    }
    return isKnown;
}
