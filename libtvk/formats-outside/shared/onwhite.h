#pragma once

#include "libtvk/core/module.h"

// Delivers what the function reads as a picture of 24 bits, drawn on white. The info brings the texts, the
// resolution and what the file itself holds.
short tvkLoadOnWhite(_ld_fileio* context, _ld_info* info, const std::function<short(_ld_fileio*)>& read);
