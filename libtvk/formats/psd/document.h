// What a document says of itself before its pixels: size, colours, resources and layers.
#pragma once

#include "libtvk/formats/psd/layers.h"
#include "libtvk/formats/psd/psd.h"

struct PsdDocument {
    bool large;
    int channels, width, height, depth, mode;
    bool hasPalette;
    unsigned char palette[3 * 256];
    int xDpi, yDpi;
    int64_t thumbnail;  // file offset of its JPEG data, 0 when there is none
    int thumbnailWidth, thumbnailHeight;
    enum { Unsaid, Merged, NotMerged } merged;  // whether it says that it has a merged picture
    int transparentIndex;                       // -1 for none
    enum { Unknown, Transparency, Selection } firstAlpha;
    PsdLayers layers;
    int64_t mergedPlace;  // file offset of the merged picture

    int colours() const;
    bool isRgbOrGrey() const { return mode == PsdRgb || mode == PsdGrey; }
    // Whether it is marked as transparent. Then its colours should be mixed with white.
    bool isTransparent() const { return layers.onWhite || firstAlpha == Transparency; }
};

short tvkReadPsdDocument(_tvk_iostream_* stream, _ld_fileio* context, PsdDocument* document);
