#pragma once

#include "libtvk/api/save.h"

// An EXIF or XMP block must fit into one marker. True when the writer would drop a block that the
// parameters ask it to keep.
bool JpegDropsMetadata(const _tvk_metadatentry* list, const TVK_SAVE_PARAMS& params);
