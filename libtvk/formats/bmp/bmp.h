#pragma once

#include "libtvk/core/module.h"

// A bitmap file that begins at the stream's position. It counts the place of its pixels from the base. The
// description replaces the reader's own; it may be null.
short LoadBmpData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int64_t base);

// The description of the pixels in bitmaps and icons.
struct BitmapHeader {
    int width, height, bits;
    int compression, imageBytes;
    int xPerMetre, yPerMetre;
};
void tvkPutBitmapHeader(ByteWriter& out, const BitmapHeader& header);
// Colours of red, green and blue as B,G,R, padded to four bytes or not.
void tvkPutBitmapColours(ByteWriter& out, const unsigned char* palette, int count, bool padded);
