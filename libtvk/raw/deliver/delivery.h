// Passes the pictures of a camera raw file to the row pipeline.
#pragma once

#include "libtvk/core/module.h"
#include "libtvk/raw/raw.h"

// 8-bit grey or RGB in stored orientation, without row padding.
struct BytePicture {
    int width = 0, height = 0, channels = 3;
    const unsigned char* bytes = nullptr;
    std::shared_ptr<const void> owner;
};

// Reports only the picture's properties, no pixels: with the developed size, or with `size` (in stored
// orientation) if given.
short deliverFacts(const RAW& raw, std::optional<RAW::Size> size);
// These apply the orientation (see RAW::orientation), and report fullSize as the size of the file's picture.
short deliverBytes(const RAW& raw, RAW::Size fullSize, const BytePicture& picture, int orientation);
short deliverDeveloped(const RAW& raw, RAW::Size fullSize);
