// Changes to JPEG, PNG and TIFF files without decoding their pictures.
//
// A file is replaced in one step by a complete new one, so after any failure it is as it was. It keeps its
// owner and permissions, and symbolic links lead to the new content; further hard links keep the old one. A
// write-protected file is refused, and one that needs no change is left alone.
#pragma once

#include <functional>
#include <string>

#include "libtvk/api/metadata.h"

// ---- Functions that answer a tvkResult; tvkDeclined for what the file has no room for ----

// Changes the first comment; null removes it.
short tvkJPEGSetComment(const char* path, const char* text);

const int tvkKeepOrientation = -1;
const short tvkNoOrientation = -1;  // the EXIF block has none to change

// Dates are "YYYY:MM:DD HH:MM:SS", or null to stay. A turn of 90, 180 or -90 degrees clockwise adds to the
// orientation; any other value from 0 on is the new orientation.
short tvkJPEGSetDate(const char* path, const char* taken, const char* digitized, const char* modified,
                     int turn);

// A file without EXIF stays as it is.
short tvkJPEGSetThumbnail(const char* path, const void* jpeg, int size);
// By 90, 180, 270 or -90 degrees clockwise.
short tvkJPEGRotateThumbnail(const char* path, int turn);

// What is null stays, and an IPTC block of size 0 is removed. The XMP packet and the profile come with the
// signatures that they have in a JPEG file.
short tvkJPEGSetIPTC(const char* path, const void* iptc, int iptcSize, const void* xmp, int xmpSize,
                     const void* icc, int iccSize);
// The same with a bare packet.
short tvkPNGSetIPTC(const char* path, const void* iptc, int iptcSize, const void* xmp, int xmpSize);

// Add to an empty list the whole IPTC block and XMP packet that the two above replace.
short tvkJPEGGetIPTC(const char* path, _tvk_metadatentry** list);
short tvkPNGGetIPTC(const char* path, _tvk_metadatentry** list);

// Of the first page; empty for what it lacks.
struct tvkTiffBlocks {
    std::string iptc;       // bare records
    std::string resources;  // Photoshop's, which may hold the records a second time
    std::string xmp;
};

short tvkTIFFGetBlocks(const char* path, tvkTiffBlocks* blocks);
// The old values are wiped. Both functions answer tvkNoFormat for the raw files of cameras.
short tvkTIFFEditBlocks(const char* path, const std::function<void(tvkTiffBlocks&)>& change);

// Of the first tEXt chunk; an empty text when that is no comment.
short tvkPNGGetComment(const char* path, char* text, int size);
// Null or an empty text removes it.
short tvkPNGSetComment(const char* path, const char* text);

// ---- Functions that answer 1 when done, else 0 ----

enum tvkLosslessCode {
    tvkLosslessNone = 0,
    tvkLosslessTurn90 = 1,  // clockwise
    tvkLosslessTurn180 = 2,
    tvkLosslessTurn270 = 3,
    tvkLosslessFlipVertical = 4,
    tvkLosslessFlipHorizontal = 5,
    tvkLosslessUpright = 6,  // as the EXIF orientation asks
};

enum tvkLosslessFlags {
    tvkLosslessTrim = 1,     // drops the partial blocks at the edges, which cannot move
    tvkLosslessCombine = 2,  // with the next one: turns the picture as it is shown
    tvkLosslessResetOrientation = 4,
};

// With a width and a height, the rectangle is cut out of the turned picture. It must lie inside, and grows to
// the left and upwards to the next block. A damaged picture is refused. What follows the picture in its file,
// such as further pictures or a film, stays as it is.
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
    tvkRemoveOptimize = 0x800,   // makes the best Huffman tables
    tvkRemoveEverything = 0xDF,  // exactly this value; the JFIF header too
};

// From all pictures of a JPEG file. What tells how colours are coded, or where further pictures are, stays.
int tvkMetadataRemove(const char* path, int flags);
// EXIF, XMP, IPTC, profile and thumbnail of a list in memory.
int tvkRemoveMetadataEx(_tvk_metadatentry** list, int flags);
