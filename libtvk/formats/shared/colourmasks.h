// Pixels that a file describes by the bits of each colour.
#pragma once

#include "libtvk/core/module.h"

struct ColourMasks {
    uint32_t red, green, blue, alpha;  // alpha 0: there is none

    bool hasColours() const { return red && green && blue; }
};

// Reads the picture at the stream's position, with pixels of 8, 16 or 32 bits. The info describes its rows
// but for the place of the colours. With FlagAlphaIfUsed, pictures whose alpha is 0 everywhere are opaque.
short tvkLoadMaskedPixels(_tvk_iostream_* stream, _ld_fileio* context, const ColourMasks& masks,
                          _ld_info* info);
