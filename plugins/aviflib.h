// The AVIF plug-in, which the picture library loads as "AVIFlib.so" from the plug-in folder. Rows are 8-bit
// RGB, or RGBA if the picture has alpha.
#pragma once

#include <cstddef>
#include <cstdio>

extern "C" {

// Returns null if the file is not AVIF. Nothing is decoded until the first row is requested.
void* AVIloadInit(const char* path);
void AVIFloadGetInfo(void* handle, int* width, int* height, int* depth, int* alpha);
void AVIFloadSetThreads(void* handle, int threads);
int AVIFloadGetLine(void* handle, unsigned char* buffer, int row);  // 0 when there is no such row
void AVIFloadExit(void* handle);

enum AVIFcodec { AVIFcodecAutomatic, AVIFcodecAom };
enum AVIFformat { AVIFformat444, AVIFformat422, AVIFformat420 };
enum AVIFblock { AVIFblockExif, AVIFblockXmp, AVIFblockIcc };

void* AVIsaveInit(void);
void AVIFsaveSetInfo(void* handle, int width, int height, int depth, int alpha);
// EXIF as a bare TIFF structure.
void AVIFsaveSetBlock(void* handle, int kind, const unsigned char* data, size_t size);
void AVIFsaveSetThreads(void* handle, int threads);
void AVIFsaveSetLine(void* handle, const unsigned char* buffer, int row);
// The Min and Max arguments are quantiser limits from 0 to 63, ignored when lossless. Returns 0 if the file
// could not be written.
int AVIFsave(void* handle, FILE* file, int codec, int format, int speed, int colourLossless, int colourMin,
             int colourMax, int alphaLossless, int alphaMin, int alphaMax);
void AVIFsaveExit(void* handle);
}
