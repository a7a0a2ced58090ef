// Information about a picture file, filled in by tvkLoad and tvkFileInformation.
#pragma once

#include <cstdint>

#include "libtvk/api/metadata.h"

enum tvkPictureFlags : uint32_t {
    tvkPicturePreview = 0x1,      // an embedded preview was delivered
    tvkPictureTurnedRight = 0x2,  // stored turned, needs -90 degrees
    tvkPictureTurnedLeft = 0x4,   // stored turned, needs 90 degrees
    tvkPictureProgressive = 0x8,
    tvkPictureOrientationDone = 0x10,  // the stored orientation has been applied
    tvkPictureIncomplete = 0x20,       // the file is damaged, and only what could be read was delivered
    // The file is intact, but contains more than the picture: a document, a song, or bands or frames that
    // were not read.
    tvkPictureHoldsMore = 0x40,
    // The file holds more detail than any output can: a vector drawing, sensor data, a JPEG with a gain map
    // or with an unknown rest behind it.
    tvkPictureFiner = 0x80,
    tvkPictureFalseColours = 0x100,  // possibly: the system's decoder can't be trusted with this file
    tvkPictureXmpSidecar = 0x8000000,
};

// Luminance samples for each chroma sample, horizontally by vertically.
enum tvkChromaSubsampling {
    tvkChroma2x2 = 0,
    tvkChroma2x1 = 1,
    tvkChroma1x1 = 2,  // also reported for any other sampling
    tvkChroma1x2 = 3,
};

const int tvkMaxInfoTexts = 64;

// A plain struct, because it is copied by assignment. It owns its strings, the comment and the metadata.
struct TVK_FILEINFO {
    int64_t FileSize;  // above 0 in a filled record
    int16_t Format;    // index, or -1
    int Width, Height;
    int16_t BitsPerComponent, ComponentsPerPixel;
    int NumberOfImages, ImageIndex;
    int BestIcon;
    int16_t Xdpi, Ydpi;
    int BytesPerLine;
    int16_t Origin;  // tvkOrigin
    int X, Y;
    int16_t Compression, ColorModel;  // codes of _ld_info
    char CompressionText[32];
    char ColorModelText[32];
    char Description[64];
    char* Comment;
    int CommentLength;
    int InfoCount;
    char* Infos[tvkMaxInfoTexts];  // "key: value"
    _tvk_metadatentry* Metadata;
    char ErrorText[64];
    int JpegQuality;        // 1 to 100, or -1
    int ChromaSubsampling;  // tvkChromaSubsampling
    uint32_t PictureFlags;  // tvkPictureFlags
};

void tvkFileInformationCopy(TVK_FILEINFO* to, const TVK_FILEINFO* from);
void tvkFileInformationFree(TVK_FILEINFO* info);
