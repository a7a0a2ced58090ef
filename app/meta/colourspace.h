#pragma once

#include "libtvk/api/metadata.h"

// After a conversion of the pixels. EXIF, XMP and the image resources name the colour space too, and programs
// go by them when a file has no profile.
void noteColourSpace(_tvk_metadatentry*& list, bool isSrgb);
