// WebP through libwebp. The container's metadata and animations need its two companions, libwebpmux and
// libwebpdemux; without them the pictures are read all the same.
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
// Decodes a file in memory whose size is known, into rows destinationStep bytes apart: RGBA for 4 channels,
// else RGB.
short WebPDecompressData(const void* data, size_t length, unsigned char* destination, int width, int height,
                         size_t destinationStep, int channels);

short SaveWebP(const char* path, _sv_fileio* context);
void WebPGetFormat(_tvk_savetype* types);
// Codes RGB pixels into a buffer of *size bytes, which must not be filled to the last one, and puts there how
// many it took. A quality of 1 or less means lossless.
short WebPCompressData(const unsigned char* pixels, int width, int height, int step, int channels,
                       void* output, size_t* size, int quality);

// Tells on the standard error output what the encoder did.
void webpPrintStatistics(const WebPConfig& config, const WebPPicture& picture);
