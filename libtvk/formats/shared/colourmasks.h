// Pixels whose layout is given by a bit mask for each channel.
#pragma once

#include "libtvk/core/module.h"

struct ColourMasks {
    uint32_t red, green, blue, alpha;  // alpha 0: there is none

    bool hasColours() const { return red && green && blue; }
};

// Loads the picture at the stream's position, with pixels of 8, 16 or 32 bits. `info` describes its rows,
// except for the channel layout. With FlagAlphaIfUsed, pictures whose alpha is 0 everywhere are opaque.
short tvkLoadMaskedPixels(_tvk_iostream_* stream, _ld_fileio* context, const ColourMasks& masks,
                          _ld_info* info);
