// The user's options for writing pictures, group "Save". Members bear the names of their keys.
#pragma once

#include <QList>
#include <QPair>
#include <QString>

#include "app/core/paramlist.h"
#include "libtvk/api/save.h"

class QSettings;
struct TvkSaveParams;

class TVKSaveSettings {
public:
    TVKSaveSettings();  // the defaults

    void load(const char* group, QSettings& store);
    void save(const char* group, QSettings& store) const;
    // Some of the options under names of their own, in the group that the store has open.
    void loadForMultiPage(QSettings& store);
    void saveForMultiPage(QSettings& store) const;

    // For one output format, or -1; pixelType is that of the picture, or -1; sourceQuality that of the JPEG
    // file it comes from, or 0.
    void setDefaultParams(TVK_SAVE_PARAMS& params, int format, int pixelType, int sourceQuality) const;
    void setDefaultParams(TvkSaveParams& params, int format, int pixelType, int sourceQuality) const;

    static bool hasSettings(int format);

    // The options of a format as scripts hold them, under the format's short name.
    typedef QPair<QString, ParamList> FormatOptions;
    FormatOptions exportFormat(int format) const;
    QList<FormatOptions> exportAll() const;
    bool importFormat(const QString& shortName, const ParamList& options);

    bool addExtensionIfNeeded, keepOriginalDate, keepEXIF, keepIPTC, keepXMP, keepICC;
    int WebPMethod;  // 0 quality, 1 file size, 2 lossless
    int WebPQuality;
    unsigned WebPFileSize;  // kilobytes
    int WebPCompress, WebPStrength, WebPSharpness, WebPPreset;
    bool WebPSharpYuv;
    int AvifCodec, AvifFormat, AvifSpeed;
    bool AvifColorLossless;
    int AvifColorMin, AvifColorMax;
    bool AvifAlphaLossless;
    int AvifAlphaMin, AvifAlphaMax;
    int JpegXRQuality, JpegXRColorFormat, JpegXRFilter;
    int JpegXLQuality;
    bool JpegXLLossless;
    int JpegXLEffort;
    int HeicQuality;
    bool JPEGRebuildThumb;
    int JPEGQuality;
    bool JPEGProgressive, JPEGOptimizeHuffmanTable, useOriginalJPEGQuality;
    int JPEGDCTMethod, JPEGSubSampling, JPEGSmoothFactor;
    int PNGCompressionLevel, PNGFilter;
    bool PNGInterlaced, GIFInterlaced;
    bool IFFCompress, PCXCompress, TGACompress, TGABottomUp, SOFTCompress, SGICompress, BMPCompress;
    bool OS2Header, HP49Header, GIF87aHeader;
    int TIFFCompress, TIFFBinaryCompress;
    bool TIFFOnlyOneStrip;
    int TIFFQuality;
    bool PPMInAscii, DPXMsbf, DPXInRGB;
    int PDFBinaryCompress, PDFGreyscaleCompress, PDFColorCompress, PDFJpegQuality;
    int JP2KMode;  // 0 lossless, 1 quality, 2 ratio, 3 file size
    int JP2KQuality, JP2KRatio;
    unsigned JP2KFileSize;                     // kilobytes
    int RAWOffset, channelOrder, channelType;  // raw samples
};

struct TvkSaveParams : TVK_SAVE_PARAMS {
    TvkSaveParams();  // the user's options, without a format

    bool keepDate;          // the output takes the source file's times
    bool rebuildThumbnail;  // a JPEG output gets a new EXIF thumbnail
    // The pixels are those of the file that the metadata come from. Otherwise its thumbnail does not stay: it
    // may show what has been cut off or blurred.
    bool isUnchanged = false;
    // The user has chosen the colour space: the pixels stay also when their profile is not written.
    bool keepsNumbers = false;
};
