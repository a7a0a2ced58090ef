// Smaller copies of the picture inside its metadata. After a crop or a blur they would still show everything.
#pragma once

#include <string>

#include "libtvk/api/metadata.h"

// Overwrites the pictures inside a block. Nothing moves, because the offsets to them are the makers' own.
void tvkBlankPictures(unsigned char* data, size_t size);
// Cuts the pictures out of an XMP packet. False if there are none.
bool tvkCutPictures(std::string* packet);

// Removes them from all blocks. Everything else that the blocks hold stays.
void tvkRemovePreviews(_tvk_metadatentry** list);
