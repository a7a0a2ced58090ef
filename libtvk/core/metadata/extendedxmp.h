// Extended XMP: what does not fit into a JPEG's main packet is stored beside it, as a second packet in parts.
#pragma once

#include "libtvk/api/metadata.h"

// Puts the parts back into the main packet, for formats whose packets have any size. Parts that the packet
// does not refer to are removed. The list is unchanged if a part is missing or the packets do not fit
// together.
void tvkJoinExtendedXmp(_tvk_metadatentry** list);
