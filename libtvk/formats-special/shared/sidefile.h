#pragma once

#include "libtvk/core/io/stream.h"

// The file beside the stream's own that has this extension instead, given in small letters and without a dot;
// it is tried in capitals too. Null when there is none, or no regular file. No name ever comes from the
// content of a file. A row that cannot do without its side file says needsFile().
OwnedStream openSideFile(const _tvk_iostream_* stream, const char* extension);
