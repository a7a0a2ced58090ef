// What the reader and the writer of Photoshop documents share.
#pragma once

#include "libtvk/core/module.h"

enum PsdMode {
    PsdBitmap = 0,
    PsdGrey = 1,
    PsdIndexed = 2,
    PsdRgb = 3,
    PsdCmyk = 4,
    PsdMultichannel = 7,
    PsdDuotone = 8,
    PsdLab = 9,
};

enum PsdResourceId {
    PsdResolution = 1005,
    PsdIptc = 1028,
    PsdOldThumbnail = 1033,
    PsdThumbnail = 1036,
    PsdIccProfile = 1039,
    PsdTransparentIndex = 1047,
    PsdAlphaIds = 1053,
    PsdVersion = 1057,
    PsdExif = 1058,
    PsdXmp = 1060,
    PsdInks = 1077,
};

// An image resource block: a document's properties and metadata. JPEG and TIFF files hold such blocks too,
// for their IPTC data.
struct PsdResource {
    int id;
    const uint8_t* data;
    size_t size;
    std::string_view name = {};  // paths have one
};
// False at the end of the data, or when no complete resource follows.
bool tvkReadResource(ByteReader& in, PsdResource* resource);
void tvkWriteResource(ByteWriter& out, const PsdResource& resource);
// Copies those that mean something beside another picture file's own fields. Thumbnails may be out of date,
// and the rest has places of its own.
void tvkCopyResources(ByteReader in, ByteWriter& out, bool withIptc = true);

// The signatures that precede the data in metadata entries.
const char PsdExifName[6] = "Exif\0", PsdIptcName[14] = "Photoshop 3.0";

const int PsdTransparency = -1;  // identifier of a layer's channel

extern const tvkPageWriter psdPages;
short SavePsd(const char* path, _sv_fileio* context);
void PsdGetFormat(_tvk_savetype* types);

class FileBytes;
uint32_t psdBeside(FileBytes& file);
