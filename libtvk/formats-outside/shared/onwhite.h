#pragma once

#include "libtvk/core/module.h"

// Loads a picture with `read`, composites it onto white and delivers it with 24 bits per pixel. `info`
// supplies the texts, the resolution and the properties of the original file.
short tvkLoadOnWhite(_ld_fileio* context, _ld_info* info, const std::function<short(_ld_fileio*)>& read);
