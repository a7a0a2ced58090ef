// For readers of formats that hold a TIFF file.
#pragma once

#include "libtvk/core/module.h"

// A TIFF file that begins where the stream's file does. formatName takes the place of the reader's own
// description, unless null.
short LoadTiffData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName);
