// JPEG XL for the picture library, which looks for this as "libJPEGXL.so" in the plug-in folder. Rows hold
// 8-bit samples: grey, R,G,B or R,G,B,A.
#pragma once

#include <cstddef>

extern "C" {

enum JPEGXLblock { JPEGXLblockExif, JPEGXLblockXmp, JPEGXLblockIcc };  // EXIF as a bare TIFF structure
enum JPEGXLtrait {
    JPEGXLholdsMore = 1,  // further frames or channels
    JPEGXLcmyk = 2,       // cannot be decoded
};
const int JPEGXLlossless = 100;  // as a quality

// Null when the file is no JPEG XL picture. Nothing is decoded before the first row is asked for. The picture
// comes upright.
void* JPEGXLloadInit(const char* path);
int JPEGXLloadGetInfo(void* handle, int* width, int* height, int* components, int* bitsPerSample);
int JPEGXLloadGetTraits(void* handle);
// The size, 0 when there is none. The bytes live as long as the handle. sRGB pictures have no profile.
size_t JPEGXLloadGetBlock(void* handle, int kind, const unsigned char** data);
void JPEGXLloadSetThreads(void* handle, int threads);
int JPEGXLloadGetLine(void* handle, unsigned char* buffer, int row);  // 0 when there is no such row
void JPEGXLloadExit(void* handle);

void* JPEGXLsaveInit(void);
void JPEGXLsaveSetInfo(void* handle, int width, int height, int components, int bitsPerSample);
// The bytes must stay until the file is saved.
void JPEGXLsaveSetBlock(void* handle, int kind, const unsigned char* data, size_t size);
void JPEGXLsaveSetOrientation(void* handle, int exifOrientation);
// mustStop is asked now and then, on the thread that saves.
void JPEGXLsaveSetThreads(void* handle, int threads, int (*mustStop)(void*), void* data);
void JPEGXLsaveSetLine(void* handle, const unsigned char* buffer, int row);
int JPEGXLsave(void* handle, const char* path, int quality, int effort);  // 0 when the file was not written
void JPEGXLsaveExit(void* handle);
}
