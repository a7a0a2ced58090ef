// Writes textures.
#pragma once

#include "libtvk/core/module.h"

// Compresses 4 x 4 pixels of R,G,B,A into one DXT5 block. The flags are ignored.
void SquishCompress(const uint8_t pixels[64], uint8_t block[16], int flags);

short SaveDds(const char* path, _sv_fileio* context);
void DdsGetFormat(_tvk_savetype* types);
