// How much metadata is worth reading. A few bytes can be unpacked to any size, or keep a program busy for
// hours that compares and parses them. What real cameras and editors write stays far below these measures.
// What lies beyond is not read, or not looked into, and the file is known to hold more.
#pragma once

#include <string_view>

#include "libtvk/core/module.h"

const int tvkMostMetadataBlocks = 2000;  // a long XMP packet is stored in hundreds
const int tvkMostIptcDatasets = 5000;

// Whether the load may keep one more block or text of this size. If not, the file is marked. AddMetadata and
// AddComment ask by themselves; readers ask before they read or unpack a large block.
bool tvkHasRoomForMetadata(_ld_fileio* context, uint64_t size);
void tvkCountMetadata(_ld_fileio* context, size_t size);  // of what is kept in another way than by them

// Parsers of XMP need more time and memory for each part of a packet than for its length. Some of them call
// themselves for each level, and compare each name with all others beside it.
bool tvkIsXmpFitToParse(std::string_view packet);
// Whether all of a block's datasets are looked into. Further ones are only copied.
bool tvkIsIptcFitToParse(std::string_view block);
