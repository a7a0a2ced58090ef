// The reader of Macintosh pictures, for formats that hold previews of this kind.
#pragma once

#include "libtvk/core/module.h"

short LoadPict(_tvk_iostream_* stream, _ld_fileio* context);
