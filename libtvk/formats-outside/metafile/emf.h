// The records of enhanced metafiles, as far as bitmaps and the ends of paths in them matter.
#pragma once

#include "libtvk/formats/bmp/dib.h"

enum EmfRecord : uint32_t {
    EmfHeader = 1,
    EmfPolygon = 3,
    EmfEnd = 14,
    EmfSelectObject = 37,
    EmfRectangle = 43,
    EmfBeginPath = 59,
    EmfEndPath = 60,
    EmfCloseFigure = 61,
    EmfComment = 70,
    EmfBitBlt = 76,
    EmfSetDiBitsToDevice = 80,
    EmfStretchDiBits = 81,
    EmfPolygon16 = 86,
};

const uint32_t emfHeaderSize = 88, emfBitmapRecordSize = 80, emfEndSize = 20;
const uint32_t emfCopySource = 0xCC0020;

// Writes a record that draws the bitmap unscaled. The caller appends the rows.
void tvkPutEmfBitmap(ByteWriter& out, int x, int y, const Dib& bitmap);
void tvkPutEmfEnd(ByteWriter& out);

// A metafile prepared for drawing: bitmaps that are stored in strips are joined, because the drawing program
// skips such strips or leaves gaps between them. Polygons in paths get the end that it expects.
struct JoinedEmf {
    JoinedEmf(const uint8_t* data, size_t size);

    std::vector<uint8_t> file;
    bool isCut = false;         // truncated; the end record was added here
    bool isOnlyPlus = false;    // nothing but comments with EMF+ records
    bool isOnlyBitmap = false;  // one bitmap at the origin, with at most a background before it
    size_t bitmapPlace = 0;     // the offset of that bitmap's header in `file`
};

short SaveEmf(const char* path, _sv_fileio* context);
