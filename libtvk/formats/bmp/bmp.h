#pragma once

#include "libtvk/core/module.h"

// Loads a BMP file from the stream's position. Its pixel offset is relative to `base`. `description`, unless
// null, replaces the reader's own.
short LoadBmpData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int64_t base);

// The variable fields of the BITMAPINFOHEADER of bitmaps and icons.
struct BitmapHeader {
    int width, height, bits;
    int compression, imageBytes;
    int xPerMetre, yPerMetre;
    int size = 40;  // of the whole header, if it is one of the longer ones
};
void tvkPutBitmapHeader(ByteWriter& out, const BitmapHeader& header);
// Writes an R,G,B palette as B,G,R; `padded` makes each entry four bytes long.
void tvkPutBitmapColours(ByteWriter& out, const unsigned char* palette, int count, bool padded);
