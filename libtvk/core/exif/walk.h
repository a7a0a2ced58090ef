// The directories of an EXIF block, found by one bounds-checked walk. Reading, changes in place and
// rebuilding all start from the fields found here.
//
// Positions count from the start of the TIFF structure, as the offsets inside it do.
#pragma once

#include <string>
#include <vector>

#include "libtvk/core/exif/exif.h"

// Directory groups in addition to tvkExifGroup; like those, they are bits of a mask.
enum ExifInnerGroup {
    ExifReduced = 4,  // all that follow the first one: they describe reduced pictures
    ExifInterop = 8,
};

enum ExifTag {
    ExifImageWidth = 256,
    ExifImageLength = 257,
    ExifCompression = 259,
    ExifCaption = 270,
    ExifMake = 271,
    ExifModel = 272,
    ExifStripOffsets = 273,
    ExifOrientation = 274,
    ExifStripByteCounts = 279,
    ExifXResolution = 282,
    ExifYResolution = 283,
    ExifResolutionUnit = 296,
    ExifTransferFunction = 301,
    ExifDateModified = 306,
    ExifArtist = 315,
    ExifWhitePoint = 318,
    ExifPrimaries = 319,
    ExifTileOffsets = 324,
    ExifTileByteCounts = 325,
    ExifSubDirectories = 330,
    ExifThumbnailOffset = 513,
    ExifThumbnailLength = 514,
    ExifXmp = 700,
    ExifCopyright = 33432,
    ExifExposureTime = 33434,
    ExifIptc = 33723,
    ExifImageResources = 34377,
    ExifPhotoDirectory = 34665,
    ExifIccProfile = 34675,
    ExifGpsDirectory = 34853,
    ExifIsoSpeed = 34855,
    ExifDateTaken = 36867,
    ExifDateDigitized = 36868,
    ExifShutterSpeed = 37377,
    ExifAperture = 37378,
    ExifMakerNote = 37500,
    ExifUserComment = 37510,
    ExifWindowsTitle = 40091,
    ExifWindowsComment = 40092,
    ExifWindowsAuthor = 40093,
    ExifWindowsKeywords = 40094,
    ExifWindowsSubject = 40095,
    ExifColourSpace = 40961,
    ExifPixelWidth = 40962,
    ExifPixelHeight = 40963,
    ExifInteropDirectory = 40965,
    ExifGamma = 42240,
};

enum ExifType {
    ExifByte = 1,
    ExifAscii,
    ExifShort,
    ExifLong,
    ExifRational,
    ExifSignedByte,
    ExifUndefined,
    ExifSignedShort,
    ExifSignedLong,
    ExifSignedRational,
    ExifFloat,
    ExifDouble,
    ExifDirectoryOffset,
};

int exifTypeSize(int type);  // bytes of one value, 0 for an unknown type

// Some programs write every number as signed, also offsets.
inline bool isExifOffsetType(int type)
{
    return type == ExifLong || type == ExifSignedLong || type == ExifDirectoryOffset;
}

struct ExifOrder {
    bool bigEndian;

    uint32_t get(const unsigned char* from, int bytes) const
    {
        uint32_t value = 0;
        for (int i = 0; i < bytes; ++i)
            value = value << 8 | from[bigEndian ? i : bytes - 1 - i];
        return value;
    }
    void put(unsigned char* to, int bytes, uint32_t value) const
    {
        for (int i = 0; i < bytes; ++i, value >>= 8)
            to[bigEndian ? bytes - 1 - i : i] = static_cast<unsigned char>(value);
    }
};

struct ExifField {
    int group;
    uint16_t tag, type;
    uint32_t count;
    uint32_t entry;  // position of its 12 bytes in the directory
    uint32_t data;   // position of the value, inside those bytes when it has up to 4
    uint32_t size;   // bytes of the value that lie in the block
    bool whole;      // all of them do

    int pointedGroup() const;  // the group of the directory that this field points to, or 0
};

struct ExifDirectory {
    int group;
    uint32_t place;
    uint32_t count;
    size_t first;  // index of its first field

    uint32_t end() const { return place + 2 + 12 * count; }
};

class ExifBlock {
public:
    // Has no directories if the entry is not an EXIF block or its header is damaged.
    explicit ExifBlock(const _tvk_metadatentry* entry);

    ExifOrder order() const { return m_order; }
    uint32_t size() const { return m_size; }
    unsigned char* at(uint32_t place) const { return m_tiff + place; }
    const std::vector<ExifDirectory>& directories() const { return m_directories; }
    const std::vector<ExifField>& fields() const { return m_fields; }
    // The positions of the offsets that point to the directories.
    const std::vector<uint32_t>& links() const { return m_links; }
    // Whether the offset of the next directory follows this one.
    bool hasNext(const ExifDirectory& directory) const;

    // The first field with this tag whose value is complete; null if absent.
    const ExifField* find(int groups, int tag) const;
    const ExifField* find(const ExifDirectory& directory, int tag) const;
    // The directory that holds a JPEG thumbnail by ExifThumbnailOffset and ExifThumbnailLength.
    const ExifDirectory* thumbnail() const;

    double number(const ExifField& field, uint32_t index = 0) const;  // NaN if it is not a number
    std::string text(const ExifField& field) const;                   // up to its first zero byte
    // Writes the first value; a SHORT becomes a LONG when it is too small.
    bool setNumber(const ExifField& field, uint32_t value) const;

private:
    void addDirectory(uint32_t link, int group);
    bool looksLikeDirectory(const ExifDirectory& directory) const;
    void readDirectory(size_t index);
    ExifField readField(uint32_t entry, int group) const;

    ExifOrder m_order = {false};
    unsigned char* m_tiff = nullptr;
    uint32_t m_size = 0;
    int m_offsets = 0;  // of directories, tried so far
    std::vector<ExifDirectory> m_directories;
    std::vector<ExifField> m_fields;
    std::vector<uint32_t> m_links;
};

bool isExif(const _tvk_metadatentry* entry);

// The first EXIF block from the given node on, or null.
template <class Entry>
Entry* firstExif(Entry* list)
{
    while (list && !isExif(list))
        list = list->Next;
    return list;
}
