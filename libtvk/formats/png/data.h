#pragma once

#include "libtvk/core/module.h"

// Reads the PNG picture at the stream's position, which may be inside another file. formatName: the name of
// the containing format, or null for an ordinary PNG file; an embedded picture is never read as an animation.
// repaired: for the reader's own use.
short LoadPngData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int repaired = 0);

// JNG files, in which a JPEG picture takes the place of the coded rows.
bool pngIsJng(const void* signature);  // 8 bytes
short LoadJngData(_tvk_iostream_* stream, _ld_fileio* context);

// Whether the writer puts the colour profile into its files.
bool pngTakesProfile(const _tvk_metadatentry& profile);
