// Fax readers that are not in the format table.
#pragma once

#include "libtvk/core/module.h"

// A small page of fixed size. The format has no extension of its own, and its two-letter signature is too
// short for recognition.
short LoadJet(_tvk_iostream_* stream, _ld_fileio* context);
