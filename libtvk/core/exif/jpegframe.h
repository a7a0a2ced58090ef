// The frame header of a JPEG stream.
#pragma once

#include <cstddef>

// The size of the picture, found without decoding anything. False when the data holds no frame header or one
// without a size.
bool JpegFrameSize(const void* data, size_t size, int* width, int* height);
