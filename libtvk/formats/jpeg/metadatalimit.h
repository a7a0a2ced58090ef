#pragma once

#include "libtvk/api/save.h"

// A block of EXIF, IPTC or XMP must fit into one marker. True when the writer would leave out one that is
// wanted.
bool JpegDropsMetadata(const _tvk_metadatentry* list, const TVK_SAVE_PARAMS& params);
