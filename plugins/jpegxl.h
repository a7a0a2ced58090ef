// The JPEG XL plug-in, which the picture library loads as "libJPEGXL.so" from the plug-in folder. Rows hold
// 8-bit samples: grey, RGB or RGBA.
#pragma once

#include <cstddef>

extern "C" {

enum JPEGXLblock { JPEGXLblockExif, JPEGXLblockXmp, JPEGXLblockIcc };  // EXIF as a bare TIFF structure
enum JPEGXLtrait {
    JPEGXLholdsMore = 1,  // further frames, layers or channels
    JPEGXLcmyk = 2,       // cannot be decoded
    JPEGXLtooLarge = 4,   // unpacking the further channels would take too much memory
};
const int JPEGXLlossless = 100;  // the quality that means lossless

// Returns null if the file is not JPEG XL. Nothing is decoded until the first row is requested. The
// orientation is already applied to the rows.
void* JPEGXLloadInit(const char* path);
int JPEGXLloadGetInfo(void* handle, int* width, int* height, int* components, int* bitsPerSample);
int JPEGXLloadGetTraits(void* handle);  // complete after the first row
// A packed block can have any size. One that is longer than this is left out, and the file holds more.
void JPEGXLloadSetLargestBlock(void* handle, size_t size);
// Returns the block's size, or 0 if there is none. The data live as long as the handle. sRGB pictures have no
// profile.
size_t JPEGXLloadGetBlock(void* handle, int kind, const unsigned char** data);
void JPEGXLloadSetThreads(void* handle, int threads);
int JPEGXLloadGetLine(void* handle, unsigned char* buffer, int row);  // 0 when there is no such row
void JPEGXLloadExit(void* handle);

void* JPEGXLsaveInit(void);
void JPEGXLsaveSetInfo(void* handle, int width, int height, int components, int bitsPerSample);
// The data are not copied and must stay valid until the file is saved.
void JPEGXLsaveSetBlock(void* handle, int kind, const unsigned char* data, size_t size);
void JPEGXLsaveSetOrientation(void* handle, int exifOrientation);
// mustStop is polled on the saving thread, during lossless encoding only.
void JPEGXLsaveSetThreads(void* handle, int threads, int (*mustStop)(void*), void* data);
void JPEGXLsaveSetLine(void* handle, const unsigned char* buffer, int row);
int JPEGXLsave(void* handle, const char* path, int quality, int effort);  // 0 when the file was not written
void JPEGXLsaveExit(void* handle);
}
