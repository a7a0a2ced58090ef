// Small JPEG pictures in memory, without the row pipeline.
#pragma once

#include <cstdint>

// Grey for one component, else RGB of three bytes. The output has room for height * rowBytes + 4096 bytes.
// 1 when done, else tvkCodecFailed.
int CacheCompressJpeg(const unsigned char* pixels, int width, int height, int rowBytes, int16_t components,
                      unsigned char* output, int* size, int16_t quality);

// Fast, and a little coarse. Grey and colour pictures come out as they are coded, with one or three bytes a
// pixel. 1 when done, else 0: also for a picture larger than the room of width x height pixels.
int CacheDecompressJpeg(const unsigned char* data, int size, unsigned char* pixels, int width, int height,
                        int rowBytes);
