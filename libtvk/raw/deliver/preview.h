// The picture that the camera has put beside its sensor data.
#pragma once

#include "libtvk/raw/deliver/delivery.h"

struct RawPreview {
    std::vector<unsigned char> data;  // empty when the file has none
    bool isJpeg = true;
    BytePicture picture;  // the size and channels of the data when they are no JPEG
};

// As it lies in the file, in the sensor's position.
std::optional<RAW::Size> previewSize(const RAW& raw, const RawPreview& preview);
// No result when the preview is missing, damaged or too small for the load.
std::optional<short> deliverPreview(const RAW& raw, const RawPreview& preview);
