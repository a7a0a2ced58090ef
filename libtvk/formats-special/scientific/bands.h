#pragma once

#include "libtvk/core/module.h"

// The fourth band of a satellite or microscope picture is a measurement like the others. Used as alpha it
// would hide them, so it is dropped.
inline int64_t shownBands(int64_t bands, _ld_fileio* context)
{
    if (bands != 4)
        return bands;
    context->PictureFlags |= tvkPictureHoldsMore;
    return 3;
}
