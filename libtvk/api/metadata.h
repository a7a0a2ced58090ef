// The metadata blocks attached to a picture.
#pragma once

#include <cstdint>

enum tvkMetadataType {
    tvkMetaExif = 1,  // "Exif", two zero bytes, a TIFF structure
    tvkMetaIptc = 2,  // "Photoshop 3.0", a zero byte, image resources
    tvkMetaXmp = 3,   // the bare packet
    tvkMetaIcc = 4,
    tvkMetaTiff32932 = 10,
    tvkMetaJpegApp6 = 11,
    tvkMetaAdobe = 12,
    tvkMetaExtendedXmp = 50,  // one part of a long packet, with its namespace name
    tvkMetaPngTexts = 51,     // a 32-bit count, then that many pairs of zero-terminated key and text
    tvkMetaExifTable = 255,   // only while a load runs
};

// A node of a metadata list. Data is followed by a zero byte that Size does not count.
struct _tvk_metadatentry {
    int Type;
    int Size;
    unsigned char* Data;
    _tvk_metadatentry* Next;
};

enum tvkExifGroup { tvkExifIfd0 = 1, tvkExifPhoto = 2, tvkExifGps = 16 };

struct _tvk_exifentry {
    uint16_t Tag;
    uint16_t Type;  // TIFF field type, 1 to 13
    int Group;      // tvkExifGroup
    int Count;
    unsigned char Value[4];  // data of up to 4 bytes, as it stands in a file of the table's byte order
    int Length;              // bytes at Data, 0 when the value fits into Value
    unsigned char* Data;     // owned, in the table's byte order
};

struct _tvk_exiftable {
    bool BigEndian;
    int Count;
    _tvk_exifentry* Entries;  // owned
};

const _tvk_metadatentry* tvkMetadataGetConst(const _tvk_metadatentry* list, int type);
_tvk_metadatentry* tvkMetadataGet(_tvk_metadatentry** list, int type, bool create);
const _tvk_metadatentry* tvkHasIccProfile(const _tvk_metadatentry* list);
// Gives the entry a copy of the data; the old data is released.
bool tvkMetadataSet(_tvk_metadatentry* entry, const void* data, int size);
_tvk_metadatentry* tvkDuplicateMetadata(const _tvk_metadatentry* list);
void tvkFreeMetadata(_tvk_metadatentry** list);
void tvkRemoveMetadata(_tvk_metadatentry** list, int type);
