// The preview that the camera embeds next to the sensor data.
#pragma once

#include "libtvk/raw/deliver/delivery.h"

struct RawPreview {
    std::vector<unsigned char> data;  // empty when the file has none
    bool isJpeg = true;
    BytePicture picture;  // the size and channels of the data if they are not JPEG
};

// The preview's size in the sensor's orientation, even if it is stored upright.
std::optional<RAW::Size> previewSize(const RAW& raw, const RawPreview& preview);
// No result when the preview is missing, damaged or too small for the load.
std::optional<short> deliverPreview(const RAW& raw, const RawPreview& preview);
