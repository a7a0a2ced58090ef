// Textures in blocks of 4 x 4 pixels, as graphics cards take them.
#pragma once

#include "../core/module.h"

// Reads the whole picture from the blocks at the stream's position. The info has its size and description.
// DXT1 and DXT5 are known by their names; everything else is read as DXT3.
short DDSExtract(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, uint32_t fourCC);
