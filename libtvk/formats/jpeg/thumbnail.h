// The small JPEG picture that cameras put into the EXIF block of a photo.
//
// A payload is the content of an APP1 marker: "Exif", two zero bytes, then a TIFF structure.
#pragma once

#include <cstdint>

struct _ld_fileio;
struct jpeg_decompress_struct;

// Offsets are relative to the start of the payload; 0 means absent.
struct EXIF_THUMB_INFO {
    uint32_t Offset, Length;
    uint32_t LengthField;  // offset of the 32-bit value
    uint32_t Orientation;
    uint32_t OrientationField;  // offset of the 16-bit value
    bool BigEndian;
};

// 1 when there is a thumbnail, else 0.
int EXIFThumbGet(const unsigned char* payload, int length, EXIF_THUMB_INFO* facts);
int EXIFThumbSearch(const unsigned char* payload, int length, uint32_t* offset, uint32_t* thumbnailLength);
void EXIFSetValue(unsigned char* place, uint32_t value, bool bigEndian, int bytes = 4);

// Delivers the thumbnail instead of the main picture, whose header has been read. If the thumbnail is damaged
// or too small, context->Started stays false and the caller can load the main picture.
short ExifThumbLoad(const unsigned char* thumbnail, uint32_t length, const jpeg_decompress_struct& main,
                    _ld_fileio* context);
