// EXIF blocks: "Exif", two zero bytes, then a TIFF structure.
//
// These functions work on metadata lists. They take the first entry of type tvkMetaExif that begins with
// "Exif" and two zero bytes, from the given node on; a list's head and a single node both do. They return 1
// on success, else 0, and never trust an offset or a count of the block: a damaged one is left as it is.
//
// Only EXIFRebuildThumbnail reallocates an entry's data. All other changes are made in place, because the
// bytes may be owned by something else, such as a marker kept by libjpeg.
#pragma once

#include <ctime>

#include "libtvk/api/metadata.h"

enum ExifDates { ExifHasDateTaken = 0x1, ExifHasDateDigitized = 0x2, ExifHasDateModified = 0x4 };

enum ExifParts {
    ExifPartThumbnail = 0x1,
    ExifPartGps = 0x2,
    ExifPartInterop = 0x4,
    ExifPartMakerNote = 0x8,
    ExifPartColourSpace = 0x10,
    ExifPartXmp = 0x20,  // some programs put these two into the first directory, as in TIFF
    ExifPartIptc = 0x40,
    ExifPartCaption = 0x80,  // "ImageDescription"
};

enum ExifTableOrder { ExifTableBigEndian = 0, ExifTableLittleEndian = 1 };

// The orientation of the first block that has one.
int EXIFGetOrientation(const _tvk_metadatentry* list, int* value);
int EXIFSetOrientation(_tvk_metadatentry* list, int value);
int EXIFGetDPI(const _tvk_metadatentry* list, int* x, int* y);
int EXIFSetDPI(_tvk_metadatentry* list, int x, int y);
int EXIFSetImageSize(_tvk_metadatentry* list, int width, int height);
// Sets sRGB or "uncalibrated", and removes the other tags that describe the former colour space.
void EXIFSetColourSpace(_tvk_metadatentry* list, bool isSrgb);

// Returns the ExifDates that are present. Years count from 1900, months from 0.
int EXIFGetDate(const _tvk_metadatentry* list, tm* taken, tm* digitized, tm* modified);
// Texts "YYYY:MM:DD HH:MM:SS"; null leaves a date as it is. 0 when the block has no place for one of them.
int EXIFSetDate(_tvk_metadatentry* list, const char* taken, const char* digitized, const char* modified);

int EXIFGetGPS(const _tvk_metadatentry* list, double* latitude,
               double* longitude);  // south and west negative
int EXIFGetISO(const _tvk_metadatentry* list, unsigned* value);
int EXIFGetMaker(const _tvk_metadatentry* list, char** text);  // to be released with free
// A tag's value as display text in UTF-8, to be released with free; null if absent. groupMask holds
// tvkExifGroup bits.
char* EXIFSearch(const _tvk_metadatentry* list, int groupMask, int tag);
void EXIFLangCheck();

int EXIFGetThumbSize(const _tvk_metadatentry* list, int* width, int* height);
// Makes an EXIF entry when there is none; keeps the old thumbnail when the block would not fit into a JPEG
// marker.
void EXIFRebuildThumbnail(_tvk_metadatentry** list, const void* jpeg, int size);
// A non-zero mode also removes the maker note and the interoperability data.
void EXIFRemoveThumbnail(_tvk_metadatentry* entry, int mode);
// Removes the ExifParts from all blocks.
void EXIFRemove(_tvk_metadatentry* list, int parts);

// Makes the entry fit into so many bytes: without its thumbnail, then without what follows its directories
// and their data, where telephones put further pictures. False if that was not enough, and the largest fields
// went.
bool EXIFShorten(_tvk_metadatentry* entry, int size);

// The first EXIF entry as a table in an ExifTableOrder; null without one. The table has neither thumbnail nor
// offsets. All its memory comes from malloc.
_tvk_exiftable* EXIFExtract(const _tvk_metadatentry* list, int byteOrder);
void EXIFFree(_tvk_exiftable* table);
// A new zeroed entry, valid until the next one; null without memory.
_tvk_exifentry* MetadataExifEntryNew(_tvk_exiftable* table);
// The table as a new EXIF metadata entry; null without entries or memory.
_tvk_metadatentry* ExifBuild(const _tvk_exiftable* table);
// One group's directory with its data. Offsets count as base + 8 + the position in the result; released with
// free. Null, and length 0, without entries or memory.
unsigned char* ExifBuildIFD(const _tvk_exiftable* table, int group, int64_t base, int* length);
