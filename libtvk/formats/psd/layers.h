#pragma once

#include "libtvk/core/module.h"

struct PsdChannel {
    int id;  // of a colour, from 0; PsdTransparency; masks have lower ones
    int64_t size;
};

struct PsdLayer {
    int left, top, width, height;
    std::vector<PsdChannel> channels;
    int64_t place;  // of the first channel; the others follow
};

struct PsdLayers {
    std::vector<PsdLayer> shown;  // without the empty ones
    size_t firstChannels = 0;     // of the first layer of all, 0 when there is none
    bool onWhite = false;         // the merged picture has alpha; its colours should be mixed with white
};

// Reads the section at the stream's position and moves behind it. When its layers cannot be understood there
// are none: the merged picture behind them may still be good.
PsdLayers tvkReadPsdLayers(_tvk_iostream_* stream, bool large);
