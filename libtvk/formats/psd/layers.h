#pragma once

#include "libtvk/core/module.h"

struct PsdChannel {
    int id;  // colours count from 0; PsdTransparency; lower values are masks
    int64_t size;
};

struct PsdLayer {
    int left, top, width, height;
    std::vector<PsdChannel> channels;
    int64_t place;  // file offset of the first channel; the others follow
};

struct PsdLayers {
    std::vector<PsdLayer> shown;  // without the empty ones
    size_t firstChannels = 0;     // channel count of the first layer, even if empty; 0 without layers
    bool onWhite = false;         // the merged picture has alpha; its colours should be mixed with white
};

// Reads the layer section at the stream's position and seeks past it. If the layers cannot be parsed, none
// are returned: the merged picture after them may still be good.
PsdLayers tvkReadPsdLayers(_tvk_iostream_* stream, bool large);
