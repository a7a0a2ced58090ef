// AVIF for the picture library, which looks for this as "AVIFlib.so" in the plug-in folder. Rows hold red,
// green and blue of 8 bits, and alpha when the picture has it.
#pragma once

#include <cstddef>
#include <cstdio>

extern "C" {

// Null when the file is no AVIF picture. Nothing is decoded before the first row is asked for.
void* AVIloadInit(const char* path);
void AVIFloadGetInfo(void* handle, int* width, int* height, int* depth, int* alpha);
int AVIFloadGetLine(void* handle, unsigned char* buffer, int row);  // 0 when there is no such row
void AVIFloadExit(void* handle);

enum AVIFcodec { AVIFcodecAutomatic, AVIFcodecAom };
enum AVIFformat { AVIFformat444, AVIFformat422, AVIFformat420 };
enum AVIFblock { AVIFblockExif, AVIFblockXmp, AVIFblockIcc };

void* AVIsaveInit(void);
void AVIFsaveSetInfo(void* handle, int width, int height, int depth, int alpha);
// EXIF as a bare TIFF structure.
void AVIFsaveSetBlock(void* handle, int kind, const unsigned char* data, size_t size);
void AVIFsaveSetLine(void* handle, const unsigned char* buffer, int row);
// The least and the most that colours and alpha may lose, from 0 to 63, count when they are not lossless. 0
// when the file could not be written.
int AVIFsave(void* handle, FILE* file, int codec, int format, int speed, int colourLossless, int colourMin,
             int colourMax, int alphaLossless, int alphaMin, int alphaMax);
void AVIFsaveExit(void* handle);
}
