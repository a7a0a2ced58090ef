// Icon files, and the images that they have in common with the resources of programs.
#pragma once

#include "libtvk/core/module.h"

// A bitmap with its mask, or a PNG file. The bytes are those that the file really has.
struct IconImage {
    const uint8_t* data;
    size_t size;
};

// Empty when this is no icon file.
std::vector<IconImage> tvkIconFileImages(ByteReader& file);
// With its transparency. tvkReadError when it cannot be made.
short tvkLoadIconImage(const IconImage& image, _ld_fileio* context, const char* description);

short LoadIco(_tvk_iostream_* stream, _ld_fileio* context);
