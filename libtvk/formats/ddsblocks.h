// Textures in blocks of 4 x 4 pixels, as graphics cards take them.
#pragma once

#include "../core/module.h"

constexpr uint32_t tvkFourCC(const char (&name)[5])
{
    return uint32_t((unsigned char)name[0]) | uint32_t((unsigned char)name[1]) << 8 |
           uint32_t((unsigned char)name[2]) << 16 | uint32_t((unsigned char)name[3]) << 24;
}

// Reads the whole picture from the blocks at the stream's position. The info has its size and description.
// DXT1 and DXT5 are known by their names; everything else is read as DXT3.
short DDSExtract(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, uint32_t fourCC);
