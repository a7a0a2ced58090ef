// Reading pictures from files.
#pragma once

#include <cstdint>

#include "libtvk/api/bitmap.h"
#include "libtvk/api/fileinfo.h"

enum tvkLoadFlags : uint32_t {
    tvkLoadWithoutAlpha = 0x4,
    tvkLoadBestIcon = 0x40,
    tvkLoadDamaged = 0x400,       // return what could be read of a damaged or truncated file
    tvkLoadReduced = 0x800,       // allow a preview, or a picture reduced towards the wanted size
    tvkLoadByExtension = 0x1000,  // do not recognise by content
    tvkLoadOnePicture = 0x8000,   // stop after the wanted picture; counts may stay incomplete
    tvkLoadComments = 0x10000,
    tvkLoadTexts = 0x20000,
    tvkLoadMetadata = 0x40000,
    tvkLoadCmyk = 0x100000,             // PostScript and PDF only
    tvkLoadCoveringPreview = 0x400000,  // an embedded thumbnail must cover the wanted size
    tvkLoadFast = 0x800000,
    tvkLoadMainPicture = 0x1000000,  // information or main picture only
    tvkLoadJpegQuality = 0x2000000,  // estimate the quality of a JPEG file
    tvkLoadByApplication = 0x10000000,
    tvkLoadRawPreviewFacts = 0x20000000,
    tvkLoadRawOtherDecoder = 0x40000000,
};

enum tvkIccFlags : uint8_t {
    tvkIccCmykToRgb = 0x1,  // CMYK pictures become RGB through their profiles
    tvkIccToProfile = 0x2,  // every picture is converted to IccProfile
};

enum tvkEmbeddedThumbnail : uint8_t {
    tvkThumbnailIgnore = 0,
    tvkThumbnailUse = 1,
    tvkThumbnailUseAndReportSize = 2,  // in WantedWidth and WantedHeight
};

struct TVK_LOAD_PARAMS {
    int16_t Data;     // 0
    int16_t Format;   // index of the only reader to try, or -1
    int16_t Origin;   // 0
    uint32_t Flags;   // tvkLoadFlags
    int ImageWanted;  // page, from 0
    int16_t RowAlignment;
    uint8_t Thumbnail, Preview, ReduceQuality;
    int WantedWidth, WantedHeight;
    tvkProgress Progress;
    void* ProgressData;
    int Width, Height;  // of files without a header
    int BitsPerPixel, Offset;
    int16_t ChannelOrder, ChannelType, ByteOrder;
    uint8_t PcdBase, GrobBpp;
    uint8_t PngComposeWithTransparency, PngComposeWithAlpha;
    int16_t PostscriptDpi, PostscriptWidth, PostscriptHeight;
    uint8_t PostscriptUseCIE, DjVuMaxDpi, WMFHighResolution, IcoIn32bits;
    uint8_t UseEmbeddedThumbnail;  // tvkEmbeddedThumbnail
    uint8_t PsdNoAlphaForNonLayer, PsdFixAlpha;
    uint8_t CRAWHighResolution, CameraRawAutomaticBalance, CameraRawCameraBalance, CameraRawAutoBright;
    int CameraRawHighlight, CameraRawUseColorMatrix;
    float CameraRawGamma, CameraRawBrightness, CameraRawRedScaling, CameraRawBlueScaling;
    float EXRGamma, HDRGamma;
    char *IccProfile, *IccDefaultProfile, *IccDefaultCmykProfile;  // owned, released with tvkMemoryFree
    uint8_t IccFlags;                                              // tvkIccFlags
    int16_t IccDefault, IccDefaultCmyk, IccIntent;
    uint8_t DpxLutType, DpxInRgb, DpxLut, DpxPack32bits;
    void* UserParams;
    uint8_t IccBlackPointCompensation, FitsMode, CameraRawSrgb, CameraRawUseLibRaw;
};

void tvkDefaultLoadParams(TVK_LOAD_PARAMS* params);

short tvkLoad(const char* path, TVK_BITMAP* bitmap, const TVK_LOAD_PARAMS* params, TVK_FILEINFO* info);
short tvkFileInformation(const char* path, int format, unsigned flags, TVK_FILEINFO* info, int page = 0);
