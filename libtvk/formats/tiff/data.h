// For readers of formats that hold a TIFF file.
#pragma once

#include "libtvk/core/module.h"

// Loads a TIFF file, which must begin at offset 0 of the stream. formatName, unless null, replaces the
// reader's own description.
short LoadTiffData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName);
