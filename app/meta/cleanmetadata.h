#pragma once

#include "libtvk/api/metadata.h"

// Removes kinds of metadata (tvkRemoveFlags), and their copies inside the other kinds. False when an XMP
// packet could not be searched for such copies: it is then removed as a whole.
bool cleanMetadata(_tvk_metadatentry*& list, int kinds);
