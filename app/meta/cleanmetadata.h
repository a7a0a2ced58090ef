#pragma once

#include "libtvk/api/metadata.h"

class XmpEdit;

// Removes the given kinds of metadata (tvkRemoveFlags), including copies embedded in other kinds. Returns
// false if an XMP packet could not be searched for such copies; the whole packet is then removed.
bool cleanMetadata(_tvk_metadatentry*& list, int kinds);

// Removes what telephones note in the XMP about films, gain maps and depth maps behind the picture. No output
// has them.
void removeClaims(XmpEdit& xmp);
