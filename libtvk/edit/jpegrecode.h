// Lossless transformation and re-encoding of a JPEG picture or its thumbnail.
#pragma once

#include "libtvk/edit/jpegblocks.h"
#include "libtvk/edit/jpegsections.h"

// Optimises the Huffman tables and keeps the metadata. False for a damaged picture, since re-encoding would
// destroy data that could still be recovered.
bool jpegRecode(JPEG_SECTIONS* jpeg, const JpegRecoding& recoding);

// Transforms the thumbnail of an EXIF section, if there is one. False when that is not possible.
bool jpegMoveThumbnail(JPEG_SECTION* exif, JpegMove move);
// False when the new thumbnail does not fit; the old one is then kept.
bool jpegSetThumbnail(JPEG_SECTION* exif, std::string_view thumbnail);
