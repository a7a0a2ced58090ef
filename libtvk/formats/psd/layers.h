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
    bool hasDeep = false;         // some of 16 bits, which are not among these
    bool hasOthers = false;       // notes, or placed files
    bool onWhite = false;         // the merged picture has alpha; its colours should be mixed with white
};

// Reads the layer section at the stream's position and seeks past it. If the layers cannot be parsed, none
// are returned: the merged picture after them may still be good.
PsdLayers tvkReadPsdLayers(_tvk_iostream_* stream, bool large);

// Whether a layer without pixels changes what lies below it, or fills it: a curve, a gradient, a shape.
bool tvkHasPsdAdjustments(_tvk_iostream_* stream, const std::vector<PsdLayer>& all);

struct PsdMerged {
    int64_t place;  // file offset
    int width, height, channels;
    bool large;
};
// Whether the only layer is the merged picture once more, as programs without flat documents write it. All of
// it is compared only if `wholly`.
bool tvkIsFlatPsd(_tvk_iostream_* stream, const PsdLayers& layers, const PsdMerged& merged, bool wholly);

// Where a layer or group shows. Outside the mask's rectangle one level holds.
struct PsdMask {
    bool isUsed;
    int left, top, width, height, outside;
};

// The visible layers are put together in steps. Groups, and layers with others clipped to them, become a
// picture of their own first.
struct PsdStep {
    enum {
        Begin,
        Draw,
        End
    } kind;  // Begin an empty picture; Draw a layer; End lays the picture over the last
    const PsdLayer* layer;
    uint32_t blending;
    int opacity;
    bool isClipped;  // shows only where there is something below
    PsdMask mask;
};

// The steps from the bottom to the top. Empty when the document needs more: effects, adjustments, shapes, or
// rare blending.
std::vector<PsdStep> tvkPlanPsdLayers(_tvk_iostream_* stream, const std::vector<PsdLayer>& all);
