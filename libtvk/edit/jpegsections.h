// A JPEG file split into its sections (marker segments), without decoding the picture.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "libtvk/core/asciitext.h"
#include "libtvk/formats/jpeg/imageresources.h"
#include "libtvk/formats/jpeg/jpeg.h"

const int MarkerAdobe = JPEG_APP0 + 14;  // tells how the colours are coded

struct JPEG_SECTION {
    static const size_t largest = jpegLargestMarker;

    bool begins(int marker, std::string_view text) const
    {
        return code == marker && beginsWith(payload, text);
    }
    bool isExif() const { return begins(MarkerExif, "Exif"); }
    bool isXmp() const { return begins(MarkerExif, "http:"); }
    bool isPacket() const { return isXmp() && !begins(MarkerExif, "http://ns.adobe.com/xmp/extension/"); }
    bool isIndex() const { return begins(MarkerIcc, {"MPF", 4}); }  // Multi-Picture Format index
    bool isJfif() const { return begins(JPEG_APP0, {"JFIF", 5}); }
    bool isMetadata() const { return (code >= JPEG_APP0 && code <= JPEG_APP0 + 15) || code == JPEG_COM; }

    // The section as an entry for the EXIF functions. It points into the payload.
    _tvk_metadatentry exif()
    {
        return {tvkMetaExif, int(payload.size()), reinterpret_cast<unsigned char*>(payload.data()), nullptr};
    }

    int code;
    std::string payload;
};

// The bytes of the SOI marker and these sections.
std::string jpegHead(const std::vector<JPEG_SECTION>& sections);
// Whether readers take the picture for grey or YCbCr.
bool jpegHasUsualColours(const std::vector<JPEG_SECTION>& sections);

struct JPEG_SECTIONS {
    // An additional picture listed in the index, with all bytes up to the next one.
    struct Further {
        uint32_t entry;  // offset of its entry in the index's payload
        size_t sizeRead;
        std::string data;
        bool isView;  // from another side; the others are smaller copies, or tell about the picture's light
    };

    // Returns null on success, else an error message.
    const char* read(std::string_view file);
    // Reassembles the file, updating the offsets in the index and a maker note's offset of its preview.
    std::string file() const;
    std::string picture() const;  // without what follows it

    // Moves comments and metadata found between or after the scans into `sections`.
    void gatherLateMetadata();

    JPEG_SECTION* findExif();
    template <class Test>
    void remove(const Test& goes)
    {
        sections.erase(std::remove_if(sections.begin(), sections.end(), goes), sections.end());
    }

    std::vector<JPEG_SECTION> sections;  // the last one is the first start of scan
    std::string imageData;               // from there to the end of the picture
    std::string trailer;                 // from there to the first further picture
    std::vector<Further> further;        // in the file's order
    size_t sizeRead = 0;                 // the picture's size in bytes when it was read
    size_t exifRead = 0;                 // original file offset of the first EXIF section's payload
    bool hasGarbage = false;             // between the sections; it is dropped
};

// Like tvkEditFile. If the file cannot be parsed, the reason is printed to stderr.
short tvkEditJpeg(const char* source, const char* destination,
                  const std::function<short(JPEG_SECTIONS&)>& change);
