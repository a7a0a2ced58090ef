// Post-processing of a picture once all its rows have been read.
#pragma once

#include "libtvk/core/module.h"

// Applies the palette, converts other colour models to RGB, and decides whether the picture has alpha.
short tvkFinishPixels(_ld_fileio* context, const _ld_info& info, int paletteKind, int paletteBits,
                      const unsigned char* palette);
// Transposes a picture whose columns were stored as rows.
short tvkTurnColumns(TVK_BITMAP* bitmap, int origin);
