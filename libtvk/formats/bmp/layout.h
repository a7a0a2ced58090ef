// What the reader and the writer of bitmaps share.
#pragma once

#include "libtvk/formats/bmp/bmp.h"
#include "libtvk/formats/shared/inch.h"

enum BmpCompression : uint32_t { Plain, Rle8, Rle4, BitFields };
// The byte after a count of 0 in run-length coding.
enum BmpCommand { EndOfRow, EndOfPicture, Jump };

const int fileHeaderSize = 14, os2HeaderSize = 12, windowsHeaderSize = 40;
const int maskedHeaderSize = 108;  // has room for the place of alpha

short SaveBmp(const char* path, _sv_fileio* context);
short SaveBmp565(const char* path, _sv_fileio* context);
void BmpGetFormat(_tvk_savetype* types);
void Bmp565GetFormat(_tvk_savetype* types);
