// A JPEG picture or its thumbnail, moved and coded anew without loss.
#pragma once

#include "libtvk/edit/jpegblocks.h"
#include "libtvk/edit/jpegsections.h"

// With the best Huffman tables; the metadata stay. False for a damaged picture, which would lose what can
// still be rescued.
bool jpegRecode(JPEG_SECTIONS* jpeg, const JpegRecoding& recoding);

// Moves the thumbnail of an EXIF section, if there is one. False when it has to stay as it is.
bool jpegMoveThumbnail(JPEG_SECTION* exif, JpegMove move);
// False, and the old one stays, when there is no room for it.
bool jpegSetThumbnail(JPEG_SECTION* exif, std::string_view thumbnail);
