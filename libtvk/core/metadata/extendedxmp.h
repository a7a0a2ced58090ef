// Extended XMP: what does not fit into a JPEG's main packet is stored beside it, as a second packet in parts.
#pragma once

#include <string>
#include <string_view>

#include "libtvk/api/metadata.h"

// Puts the parts back into the main packet, for formats whose packets have any size. Parts that the packet
// does not refer to are removed. The list is unchanged if a part is missing or the packets do not fit
// together.
void tvkJoinExtendedXmp(_tvk_metadatentry** list);

// Adds the properties of the second packet, none of which the first one may have. Returns an empty text if
// the packets do not fit together.
std::string tvkMergeXmp(std::string_view packet, std::string_view extension);
