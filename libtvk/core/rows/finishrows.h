// What happens to a picture when all its rows have come.
#pragma once

#include "libtvk/core/module.h"

// Applies the palette, turns other colour models into RGB and settles the alpha.
short tvkFinishPixels(_ld_fileio* context, const _ld_info& info, int paletteKind, int paletteBits,
                      const unsigned char* palette);
// Transposes a picture whose columns were stored as rows.
short tvkTurnColumns(TVK_BITMAP* bitmap, int origin);
