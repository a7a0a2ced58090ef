// Block-compressed textures (BC1 to BC5), with 4 x 4 pixels per block.
#pragma once

#include "libtvk/core/module.h"

// What a block of 8 or 16 bytes holds.
enum class BlockCoding {
    Dxt1,  // colours, of which one can be transparent
    Dxt3,  // alpha, colours
    Dxt5,  // interpolated alpha, colours
    Grey,
    RedGreen,
};

size_t tvkBlockBytes(BlockCoding coding);

// Loads the whole picture from the blocks at the stream's position. The caller sets size, origin and
// description in `info`; its pixel layout is overwritten.
short tvkLoadBlocks(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, BlockCoding coding);

// The same, with the coding given as a FourCC: "DXT1" or "DXT5"; anything else is read as DXT3.
short DDSExtract(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, uint32_t fourCC);
