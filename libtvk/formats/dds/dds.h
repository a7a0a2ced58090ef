// Writes textures.
#pragma once

#include "libtvk/core/module.h"

// One block of DXT5 from 4 x 4 pixels of R,G,B,A. The flags have no meaning yet.
void SquishCompress(const uint8_t pixels[64], uint8_t block[16], int flags);

short SaveDds(const char* path, _sv_fileio* context);
void DdsGetFormat(_tvk_savetype* types);
