// JPEG pictures inside files of other formats.
#pragma once

#include "libtvk/core/module.h"

// Loads the JPEG picture at the stream's position under the caller's format name. `origin` is a tvkOrigin.
// For a grey or RGB picture, fileWidth and fileHeight (if above 0) and fileBits describe the containing file,
// for example the camera picture that this one is a preview of. `bgra` says that four channels are blue,
// green, red and alpha instead of CMYK.
short LoadJpegDataEx(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int16_t origin,
                     int fileWidth, int fileHeight, int fileBits, bool preview, bool bgra, bool metadata);
short LoadJpegData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int16_t origin);

// Gets the full size of the JPEG picture at the stream's position, 0 x 0 when there is none. Returns 1 for an
// RGB or YCbCr picture, else 0.
int GetJpegInfo(_tvk_iostream_* stream, int* width, int* height);

// Loads a JPEG picture that follows a short header of any kind.
short LoadJpegOther(_tvk_iostream_* stream, _ld_fileio* context);
