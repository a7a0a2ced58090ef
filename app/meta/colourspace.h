#pragma once

#include "libtvk/api/metadata.h"

class XmpEdit;

// Updates the colour space named in EXIF, XMP and the image resources after the pixels were converted. Other
// programs rely on these when a file has no profile.
void noteColourSpace(_tvk_metadatentry*& list, bool isSrgb);
// Leaves it to the caller to write the XMP.
void noteColourSpace(_tvk_metadatentry* list, XmpEdit& xmp, bool isSrgb);
