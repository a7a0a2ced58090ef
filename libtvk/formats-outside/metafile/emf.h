// The records of enhanced metafiles, as far as bitmaps in them matter.
#pragma once

#include "libtvk/formats/bmp/dib.h"

enum EmfRecord : uint32_t {
    EmfHeader = 1,
    EmfEnd = 14,
    EmfSelectObject = 37,
    EmfRectangle = 43,
    EmfComment = 70,
    EmfBitBlt = 76,
    EmfSetDiBitsToDevice = 80,
    EmfStretchDiBits = 81,
};

const uint32_t emfHeaderSize = 88, emfBitmapRecordSize = 80, emfEndSize = 20;
const uint32_t emfCopySource = 0xCC0020;

// A record that draws the bitmap unscaled, all but the rows themselves.
void tvkPutEmfBitmap(ByteWriter& out, int x, int y, const Dib& bitmap);
void tvkPutEmfEnd(ByteWriter& out);

// A metafile as it can be drawn here: bitmaps that come row by row are joined, because the drawing program
// skips such rows or leaves stripes between them.
struct JoinedEmf {
    JoinedEmf(const uint8_t* data, size_t size);

    std::vector<uint8_t> file;
    bool isCut = false;         // and was closed here
    bool isOnlyPlus = false;    // nothing but comments with EMF+ records
    bool isOnlyBitmap = false;  // one at the origin, with at most a background before it
    size_t bitmapPlace = 0;     // of that one's header
};

short SaveEmf(const char* path, _sv_fileio* context);
