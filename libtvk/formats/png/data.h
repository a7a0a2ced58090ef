#pragma once

#include "libtvk/core/module.h"

// Reads the PNG picture that begins at the stream's position, also in the middle of another file.
// formatName: what the containing format calls itself; such a picture is never read as an animation. Null for
// an ordinary PNG file. repaired: for the reader's own use.
short LoadPngData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int repaired = 0);

// Whether the writer puts the colour profile into its files.
bool pngTakesProfile(const _tvk_metadatentry& profile);
