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
    uint32_t blending;
    int opacity;  // up to 255
    bool isClipped, isHidden;
    int64_t properties;  // file offset of its mask, blending ranges, name and further properties
    uint32_t propertiesSize;

    bool isEmpty() const { return width == 0 || height == 0; }
};

struct PsdLayers {
    std::vector<PsdLayer> all;    // from the bottom to the top, with the marks of groups
    std::vector<PsdLayer> shown;  // without the empty ones
    size_t firstChannels = 0;     // channel count of the first layer, even if empty; 0 without layers
    bool onWhite = false;         // the merged picture has alpha; its colours should be mixed with white
};

// Reads the layer section at the stream's position and seeks past it. If the layers cannot be parsed, none
// are returned: the merged picture after them may still be good.
PsdLayers tvkReadPsdLayers(_tvk_iostream_* stream, bool large);

// The visible layers from the bottom to the top, with the opacity that results from all their properties.
// Empty when the document needs more than laying them over each other: masks, effects, adjustments, shapes,
// or other blending.
std::vector<PsdLayer> tvkFindPlainPsdLayers(_tvk_iostream_* stream, const std::vector<PsdLayer>& all);
