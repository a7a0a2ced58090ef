// Reads icon files, and single icon images, which also occur in the resources of executables.
#pragma once

#include "libtvk/core/module.h"

// A bitmap with its mask, or a PNG file. `size` counts the bytes available, not those that the file claims.
struct IconImage {
    const uint8_t* data;
    size_t size;
};

// Empty when this is no icon file.
std::vector<IconImage> tvkIconFileImages(ByteReader& file);
// Loads the image with its transparency. tvkReadError when the bitmap is damaged or unsupported.
short tvkLoadIconImage(const IconImage& image, _ld_fileio* context, const char* description);

short LoadIco(_tvk_iostream_* stream, _ld_fileio* context);
