// Changes to JPEG, PNG and TIFF files without decoding their pictures.
//
// A file is replaced atomically by a complete new one, so a failure leaves it unchanged. It keeps its owner
// and permissions, and symbolic links lead to the new content; other hard links keep the old content. A
// write-protected file is refused, and one that needs no change is left alone.
#pragma once

#include <functional>
#include <string>

#include "libtvk/api/metadata.h"

// ---- Functions that return a tvkResult; tvkDeclined means that the new data do not fit in the file ----

// Changes the first comment; null removes it.
short tvkJPEGSetComment(const char* path, const char* text);

const int tvkKeepOrientation = -1;
const short tvkNoOrientation = -1;  // the EXIF block has no orientation tag to change

// Dates are "YYYY:MM:DD HH:MM:SS", or null to keep the old one. A turn of 90, 180 or -90 degrees clockwise is
// added to the EXIF orientation; any other non-negative value becomes the new orientation.
short tvkJPEGSetDate(const char* path, const char* taken, const char* digitized, const char* modified,
                     int turn);

// A file without EXIF stays as it is.
short tvkJPEGSetThumbnail(const char* path, const void* jpeg, int size);
// By 90, 180, 270 or -90 degrees clockwise.
short tvkJPEGRotateThumbnail(const char* path, int turn);

// A null block is left unchanged, and an IPTC block of size 0 is removed. The XMP packet and the ICC profile
// must begin with the signatures of their JPEG segments.
short tvkJPEGSetIPTC(const char* path, const void* iptc, int iptcSize, const void* xmp, int xmpSize,
                     const void* icc, int iccSize);
// The same for PNG; the XMP packet has no signature.
short tvkPNGSetIPTC(const char* path, const void* iptc, int iptcSize, const void* xmp, int xmpSize);

// These add to an empty list the complete IPTC block and XMP packet, which the two functions above replace.
short tvkJPEGGetIPTC(const char* path, _tvk_metadatentry** list);
short tvkPNGGetIPTC(const char* path, _tvk_metadatentry** list);

// The metadata blocks of a TIFF file's first page; missing ones are empty.
struct tvkTiffBlocks {
    std::string iptc;       // bare records
    std::string resources;  // Photoshop image resources, which may hold a second copy of the records
    std::string xmp;
};

short tvkTIFFGetBlocks(const char* path, tvkTiffBlocks* blocks);
// The old values are erased from the file. Both TIFF functions return tvkNoFormat for camera raw files.
short tvkTIFFEditBlocks(const char* path, const std::function<void(tvkTiffBlocks&)>& change);

// Reads the first tEXt chunk; the text is empty when that chunk is not a comment.
short tvkPNGGetComment(const char* path, char* text, int size);
// Null or an empty text removes it.
short tvkPNGSetComment(const char* path, const char* text);

// ---- Functions that return 1 on success, else 0 ----

enum tvkLosslessCode {
    tvkLosslessNone = 0,
    tvkLosslessTurn90 = 1,  // clockwise
    tvkLosslessTurn180 = 2,
    tvkLosslessTurn270 = 3,
    tvkLosslessFlipVertical = 4,
    tvkLosslessFlipHorizontal = 5,
    tvkLosslessUpright = 6,  // according to the EXIF orientation
};

enum tvkLosslessFlags {
    tvkLosslessTrim = 1,     // drops the partial blocks at the edges, which cannot move
    tvkLosslessCombine = 2,  // with tvkLosslessResetOrientation: turns the picture as displayed
    tvkLosslessResetOrientation = 4,
};

// If width and height are not 0, the turned picture is cropped to the rectangle, which must lie inside it and
// is extended left and up to a block boundary. A damaged picture is refused. Data after the picture, such as
// further pictures or a video, are kept. A crop removes previews of the whole picture.
int tvkJpegLosslessTransform2(const char* source, const char* destination, int x, int y, int width,
                              int height, int code, int flags);
int tvkJpegLosslessTransform(const char* path, int code, int flags);
int tvkJpegLosslessTransformEx(const char* source, const char* destination, int code, int flags);
int tvkJpegLosslessCrop(const char* path, int x, int y, int width, int height, bool trim);
int tvkJpegLosslessCropEx(const char* source, const char* destination, int x, int y, int width, int height,
                          bool trim);

enum tvkRemoveFlags {
    tvkRemoveExif = 0x1,
    tvkRemoveIptc = 0x2,
    tvkRemoveIcc = 0x4,
    tvkRemoveThumbnail = 0x8,
    tvkRemoveComments = 0x10,
    tvkRemoveOthers = 0x20,
    tvkRemoveXmp = 0x40,
    tvkRemoveGps = 0x100,        // of the EXIF block
    tvkRemoveOptimize = 0x800,   // also optimises the Huffman tables
    tvkRemoveEverything = 0xDF,  // exactly this value also removes the JFIF header
};

// Removes metadata from all pictures of a JPEG file. Segments needed to tell the colour space or to locate
// further pictures are kept.
int tvkMetadataRemove(const char* path, int flags);
// Removes EXIF, XMP, IPTC, ICC profile or thumbnail from a metadata list in memory.
int tvkRemoveMetadataEx(_tvk_metadatentry** list, int flags);
