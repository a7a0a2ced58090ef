// WebP through libwebp. Reading animations needs libwebpdemux; still pictures load without.
#pragma once

#include <webp/decode.h>
#include <webp/encode.h>

#include "libtvk/core/process/runtimelibrary.h"

struct WebPFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(WebPGetFeaturesInternal)
    TVK_FUNCTION(WebPInitDecoderConfigInternal)
    TVK_FUNCTION(WebPIDecode)
    TVK_FUNCTION(WebPIUpdate)
    TVK_FUNCTION(WebPIDecGetRGB)
    TVK_FUNCTION(WebPIDelete)
    TVK_FUNCTION(WebPConfigInitInternal)
    TVK_FUNCTION(WebPValidateConfig)
    TVK_FUNCTION(WebPPictureInitInternal)
    TVK_FUNCTION(WebPPictureAlloc)
    TVK_FUNCTION(WebPPictureImportRGB)
    TVK_FUNCTION(WebPPictureFree)
    TVK_FUNCTION(WebPEncode)
};
extern RuntimeLibrary<WebPFunctions> webpLibrary;

short LoadWebP(_tvk_iostream_* stream, _ld_fileio* context);
// The same for still pictures only.
short LoadWebP2(_tvk_iostream_* stream, _ld_fileio* context);
// Decodes an in-memory file of known width and height into rows `destinationStep` bytes apart: RGBA for 4
// channels, otherwise RGB.
short WebPDecompressData(const void* data, size_t length, unsigned char* destination, int width, int height,
                         size_t destinationStep, int channels);

short SaveWebP(const char* path, _sv_fileio* context);
void WebPGetFormat(_tvk_savetype* types);
// Encodes RGB pixels into a buffer of *size bytes, and sets *size to the bytes used. Fails unless at least
// one byte stays free. A quality of 1 or less means lossless.
short WebPCompressData(const unsigned char* pixels, int width, int height, int step, int channels,
                       void* output, size_t* size, int quality);

// Prints the encoder's statistics to standard error.
void webpPrintStatistics(const WebPConfig& config, const WebPPicture& picture);
