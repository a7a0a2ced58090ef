// Sigma's X3F files, of cameras with a Foveon sensor. LibRaw does not know them.
#pragma once

#include "libtvk/raw/deliver/preview.h"

// False if it is not an X3F file. RAW::raw_decoder stays null for sensor data of a newer kind.
bool identifyX3f(_tvk_iostream_* stream, RAW& raw);
// The preview of an identified file. Its data are empty if it is missing or damaged.
RawPreview x3fPreview(_tvk_iostream_* stream, const RAW& raw);
