#pragma once

#include "libtvk/core/module.h"

// Unpacks the zlib or gzip stream at the offset, no more than the size that the file announces, and gives it
// to the reader as a file of its own. A stream that is damaged or shorter makes the picture a damaged one.
short readInflated(_tvk_iostream_* stream, _ld_fileio* context, int64_t offset, int64_t size,
                   const tvkLoadFunction& read);
