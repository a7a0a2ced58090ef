// Textures in blocks of 4 x 4 pixels, as graphics cards take them.
#pragma once

#include "libtvk/core/module.h"

// What a block holds: 8 or 16 bytes.
enum class BlockCoding {
    Dxt1,  // colours, of which one can be transparent
    Dxt3,  // alpha, colours
    Dxt5,  // two alphas and their mixtures, colours
    Grey,
    RedGreen,
};

size_t tvkBlockBytes(BlockCoding coding);

// Reads the whole picture from the blocks at the stream's position. Of the info, size, origin and description
// count; what it says of the pixels is replaced.
short tvkLoadBlocks(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, BlockCoding coding);

// The same for callers that know a name: "DXT1" and "DXT5"; everything else is read as DXT3.
short DDSExtract(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, uint32_t fourCC);
