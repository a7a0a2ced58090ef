// Small JPEG pictures in memory, without the row pipeline.
#pragma once

#include <cstddef>
#include <cstdint>

struct jpeg_decompress_struct;

// Lets the decompressor read from memory, which must outlive the reading. For no data, libjpeg gives up.
void my_jpeg_stdio_src(jpeg_decompress_struct* jpeg, const void* data, size_t size);

// Grey for one component, else RGB of three bytes. The output has room for height * rowBytes + 4096 bytes.
// 1 when done, else tvkCodecFailed.
int CacheCompressJpeg(const unsigned char* pixels, int width, int height, int rowBytes, int16_t components,
                      unsigned char* output, int* size, int16_t quality);

// Fast, and a little coarse. Grey and colour pictures come out as they are coded, with one or three bytes a
// pixel. 1 when done, else 0: also for a picture larger than the room of width x height pixels.
int CacheDecompressJpeg(const unsigned char* data, int size, unsigned char* pixels, int width, int height,
                        int rowBytes);
