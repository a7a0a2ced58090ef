#pragma once

#include "libtvk/core/module.h"

// Inflates the zlib or gzip stream at `offset`, up to the `size` that the file declares, and passes the
// result to `read` as a stream of its own. If the data are damaged or shorter, the picture counts as damaged.
short readInflated(_tvk_iostream_* stream, _ld_fileio* context, int64_t offset, int64_t size,
                   const tvkLoadFunction& read);
