// Small JPEG pictures in memory, without the row pipeline.
#pragma once

#include <cstddef>
#include <cstdint>

struct jpeg_decompress_struct;

// Makes the decompressor read from memory, which must stay valid meanwhile. Empty data raise a libjpeg error.
void my_jpeg_stdio_src(jpeg_decompress_struct* jpeg, const void* data, size_t size);

// Compresses grey pixels (one component) or three-byte RGB. `output` must have room for height * rowBytes +
// 4096 bytes. Returns 1 on success, else tvkCodecFailed.
int CacheCompressJpeg(const unsigned char* pixels, int width, int height, int rowBytes, int16_t components,
                      unsigned char* output, int* size, int16_t quality);

// Decodes fast, at slightly lower quality. Grey pictures give one byte per pixel, colour pictures three.
// Returns 1 on success, else 0, also for a picture larger than width x height.
int CacheDecompressJpeg(const unsigned char* data, int size, unsigned char* pixels, int width, int height,
                        int rowBytes);
