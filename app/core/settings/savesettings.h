// The user's options for writing pictures, group "Save". Members are named after their keys.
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
    // Loads and saves a subset of the options under separate keys, in the store's current group.
    void loadForMultiPage(QSettings& store);
    void saveForMultiPage(QSettings& store) const;

    // Fills the parameters for an output format (or -1). pixelType is the picture's type, or -1;
    // sourceQuality is the quality of the source JPEG, or 0.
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

    bool rebuildThumbnail;  // a JPEG output gets a new EXIF thumbnail
    // The pixels are still those of the source file. If not, its thumbnail is dropped, because it could show
    // what has been cropped or blurred.
    bool isUnchanged = false;
    // Texts that the format cannot hold as IPTC may go into a new XMP packet.
    bool mayAddXmp = true;
    // The user has chosen the colour space: the pixels are not converted, even if the profile is not written.
    bool keepsNumbers = false;
};
