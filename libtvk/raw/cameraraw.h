// Camera raw files, for readers that find one inside or behind their own format.
#pragma once

#include "libtvk/core/module.h"

// Reads the file from its start, whatever the stream position. Returns tvkNotRecognised only if it is not a
// camera raw file; the load context is then unchanged.
short LoadCrw2(_tvk_iostream_* stream, _ld_fileio* context);
