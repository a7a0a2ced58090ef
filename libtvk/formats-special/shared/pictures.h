// Files of several pictures.
#pragma once

#include "libtvk/core/module.h"

// Counted from 0.
inline size_t wantedPicture(const _ld_fileio* context)
{
    return size_t(context->Params.ImageWanted > 0 ? context->Params.ImageWanted : 0);
}
