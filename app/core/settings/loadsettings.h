// The user's options for reading pictures, group "Load". Members are named after their keys.
#pragma once

#include <QString>

#include "libtvk/api/load.h"

class QSettings;

class TVKLoadSettings {
public:
    TVKLoadSettings();  // the defaults

    void load(const char* group, QSettings& store);
    void save(const char* group, QSettings& store) const;

    // Fills the parameters for a load; `format` forces a reader, or is -1. Colour management applies only if
    // forDisplay is set. Free the strings in the parameters with freeDefaultParams.
    void setDefaultParams(TVK_LOAD_PARAMS& params, int format, bool forDisplay) const;
    // The same, plus the options for headerless and camera raw files that follow from the file name.
    void setDefaultParams(const QString& path, TVK_LOAD_PARAMS& params, int format, bool forDisplay) const;
    // Sets only the colour management of a load for display. The parameters must not own strings yet.
    void setColourManagement(TVK_LOAD_PARAMS& params) const;
    static void cameraRAWSetParams(const QString& path, int mode, TVK_LOAD_PARAMS& params);
    static void freeDefaultParams(TVK_LOAD_PARAMS& params);  // once for each record

    // Thumbnail options, as are those down to gamma.
    bool useAlpha, useEmbeddedThumb, useOrgIfSmaller, useHighQuality;
    bool useSharpen;  // false after every load
    int sharpen;
    bool useGamma;  // false after every load
    double gamma;
    bool noReadError;  // accept the readable part of a damaged file
    bool useEXIFRotation, useEXIFDpi;
    bool estimateJPEGQuality = false;  // follows the save option useOriginalJPEGQuality
    bool useICCProfile, useSystemICC;
    int ICCRGBDefault, ICCCMYKDefault, ICCIntent;
    bool ICCBPC;
    QString ICCProfile, ICCRGBDefaultProfile, ICCCMYKDefaultProfile;
    bool composeWithTrans, composeWithAlpha;
    int PCDBase, GrobBpp;
    bool DjVuMaxDpi, WMFHighRes;
    int PDFDpi, PDFPageSize;
    bool PDFCIE, ICOIn32bits;
    int PDDPage;
    int RAWFlag;         // camera raw: 0 embedded preview, 1 half size, 2 full size
    int RAWViewingFlag;  // the same for loads for display
    bool RAWAutoBalance, RAWCameraBalance, RAWAutoBrightness, RAWColorMatrix, RAWsRGB, RAWUseLibRaw;
    float RAWBrightness, RAWRedScaling, RAWBlueScaling;
    float EXRGamma, HDRGamma;
    bool DPXInRGB, PSDFixAlpha;
    int YUVWidth, YUVHeight, YUVOffset;
    int RAWBpp, RAWWidth, RAWHeight, RAWOffset, channelOrder, channelType, byteOrder;  // raw samples
    int FITSMode;
    int videoFrameP;

    bool correctThumbnailAspect = false;  // false after every load
    tvkProgress progress = nullptr;       // these two are handed to loads of thumbnails and information
    void* progressData = nullptr;
};
