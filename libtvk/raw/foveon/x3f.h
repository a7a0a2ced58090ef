// Sigma's X3F files, of cameras with a Foveon sensor. LibRaw does not know them.
#pragma once

#include "libtvk/raw/deliver/preview.h"

// False when it is no such file. RAW::raw_decoder stays null for sensor data of a newer kind.
bool identifyX3f(_tvk_iostream_* stream, RAW& raw);
// Of an identified file. Without data when it has none, or a damaged one.
RawPreview x3fPreview(_tvk_iostream_* stream, const RAW& raw);
