#pragma once

#include "libtvk/core/io/stream.h"

// Opens the file that has the stream's path but the given extension (lower case, no dot; upper case is tried
// too). Null if it is missing or not a regular file. The name must never come from a file's content. A format
// that cannot be read without its side file declares needsFile() in its row.
OwnedStream openSideFile(const _tvk_iostream_* stream, const char* extension);
