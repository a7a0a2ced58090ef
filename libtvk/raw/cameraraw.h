// Camera raw files, for readers that find one inside or behind their own format.
#pragma once

#include "libtvk/core/module.h"

// The whole file, wherever the stream stands. tvkNotRecognised only when it is no camera raw file; the load
// context is then as it was.
short LoadCrw2(_tvk_iostream_* stream, _ld_fileio* context);
