// The bitmaps among a picture's drawing commands.
#pragma once

#include "libtvk/core/module.h"
#include "libtvk/formats/pict/places.h"

enum PictBitsOpcode {
    PlainBits = 0x90,  // for these three, opcode + 1 is the variant with a clipping region
    PackedBits = 0x98,
    DirectBits = 0x9A,
};

struct PictPixelMap {
    int rowBytes;
    bool isBitmap;
    int left, top, width, height;
    int packing;  // 0: the default for the depth; 1: none; 2: none, and without the pad byte
    int xDpi, yDpi;
    int pixelType, pixelSize, components, componentSize;

    bool isPacked() const { return rowBytes >= 8 && packing != 1 && packing != 2; }
    int storedBytes() const { return packing == 2 ? rowBytes / 4 * 3 : rowBytes; }
};

// The operands of an opcode for pixels. Its rows follow them.
struct PictPixels {
    PictPixels(ByteReader& in, int opcode);

    bool isDirect;  // with colours in place of palette indexes
    PictPixelMap map;
    unsigned char palette[3 * 256] = {};
    PictBox from, to;  // the part that is drawn, in the coordinates of the pixel map, and its place
    int mode;          // how it is drawn over what is there
    PictRegion region;

    void skipRows(ByteReader& in) const;
    short read(ByteReader& in, _ld_fileio* context) const;
};

void tvkSkipPictPattern(ByteReader& in);
