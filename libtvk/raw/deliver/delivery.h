// Pictures of a camera raw file on their way into the row pipeline.
#pragma once

#include "libtvk/core/module.h"
#include "libtvk/raw/raw.h"

// As it lies in the file. Bytes, grey or RGB, without room between the rows.
struct BytePicture {
    int width = 0, height = 0, channels = 3;
    const unsigned char* bytes = nullptr;
    std::shared_ptr<const void> owner;
};

// Tells the file's facts: those of the picture that developing gives, or of one of this size as it lies in
// the file.
short deliverFacts(const RAW& raw, std::optional<RAW::Size> size);
// These turn the picture upright, as in RAW::orientation. The facts are those of the whole developed picture.
short deliverBytes(const RAW& raw, RAW::Size fullSize, const BytePicture& picture, int orientation);
short deliverDeveloped(const RAW& raw, RAW::Size fullSize);
