// For files that hold several pictures.
#pragma once

#include "libtvk/core/module.h"

// The zero-based index of the picture to load.
inline size_t wantedPicture(const _ld_fileio* context)
{
    return size_t(context->Params.ImageWanted > 0 ? context->Params.ImageWanted : 0);
}
