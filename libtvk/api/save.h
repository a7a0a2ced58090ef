// Writing pictures to files.
#pragma once

#include <cstdint>

#include "libtvk/api/bitmap.h"

enum tvkSaveFlags : uint32_t {
    tvkSaveFixExtension = 0x40,
    tvkSaveKeepIcc = 0x2000000,
};

enum tvkDctMethod { tvkDctSlow = 0, tvkDctFast = 1, tvkDctFloat = 2 };

enum tvkLwfMode { tvkLwfBest = 0, tvkLwfByQuality = 1, tvkLwfByRatio = 2, tvkLwfBySize = 3 };

struct TVK_SAVE_PARAMS {
    int16_t Format;
    uint32_t Flags;       // tvkSaveFlags
    int16_t Compression;  // the codes depend on the writer
    int16_t Quality;      // -1 for lossless WebP
    int RawHeaderSize;
    int16_t RawChannelOrder, RawChannelType;
    uint8_t Interlaced;   // JPEG: progressive
    int16_t SubSampling;  // tvkChromaSubsampling
    int16_t DctMethod;    // tvkDctMethod
    int16_t SmoothFactor;
    uint8_t OptimizeHuffman;
    uint8_t KeepExif, KeepIptc, KeepXmp;
    int16_t PngCompressionLevel, PngFilter;
    uint8_t Gif87aHeader, Os2Header, TgaBottomUp;
    uint8_t HP49Header;
    uint8_t OnlyOneStrip;
    uint8_t PnmAscii;
    int16_t PsPageWidth, PsPageHeight, PsPagePercent;
    uint8_t JxrColorFormat, JxrFilter;
    int16_t Jp2kRatio;
    uint32_t FileSize;  // wanted size in kilobytes
    int16_t WebpCompress, WebpStrength, WebpSharpness, WebpPreset;
    int16_t AvifCodec, AvifFormat, AvifSpeed;
    int16_t AvifColorLossless, AvifColorMin, AvifColorMax, AvifAlphaLossless, AvifAlphaMin, AvifAlphaMax;
    uint8_t DpxByteOrder, DpxInRgb;
    uint8_t WebpSharpYuv;
    int16_t JpegXlEffort;
    int16_t LwfMode;  // tvkLwfMode
    int16_t LwfQuality, LwfRatio;
    uint32_t LwfSize;
    uint8_t LwfSwitch, LdfSwitch;       // passed to the codecs, which define their meaning
    int16_t LdfQuality;                 // 0 to 3
    int16_t JpmQuality;                 // 100 for no limit of size
    int16_t JpmMode, JpmReductions[2];  // of the two colour layers
    tvkProgress Progress;
    void* ProgressData;
};

// What a file may lack of a picture.
enum tvkPart : uint32_t {
    tvkPartExif = 1 << tvkMetaExif,
    tvkPartIptc = 1 << tvkMetaIptc,
    tvkPartXmp = 1 << tvkMetaXmp,
    tvkPartIcc = 1 << tvkMetaIcc,
    tvkPartComment = 0x100,
    tvkPartTransparency = 0x200,
    // The bits between would be those of rarer kinds of metadata.
    tvkPartColours = 0x2000,  // the format has only greys, or fewer than 256 colours
    tvkPartTexts = 0x4000,    // those of PNG files that no other metadata holds

    tvkPartsMetadata = tvkPartExif | tvkPartIptc | tvkPartXmp | tvkPartIcc | tvkPartComment,
};

void tvkDefaultSaveParams(TVK_SAVE_PARAMS* params);

// Converts a picture to what the format's files can hold. What it cannot keep is laid over white. The result
// stays empty if the picture fits as it is. isPage: it is for a file of several pages. The parts that are
// lost are added to *lost.
short tvkFitToFormat(const TVK_BITMAP* from, TVK_BITMAP* to, int format, bool isPage, uint32_t* lost);

// The metadata that were to be kept but had to be left out are added to *lost, which may be null.
short tvkSave(const char* path, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params,
              uint32_t* lost = nullptr);

// Multi-page files. Pages beyond the declared count are rejected.
struct tvkPageFile;
short tvkFileCreate(tvkPageFile** file, const char* path, int pages, const TVK_SAVE_PARAMS* params);
short tvkFileAddPicture(tvkPageFile* file, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params,
                        uint32_t* lost = nullptr);
short tvkFileClose(tvkPageFile* file);
