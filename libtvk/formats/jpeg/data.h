// JPEG pictures inside files of other formats.
#pragma once

#include "libtvk/core/module.h"

// Delivers the JPEG picture at the stream's position under the name of the caller's format. The origin is a
// tvkOrigin. A file size above 0 and the file's bits describe the file around a grey or RGB picture, for
// example the camera picture that this one is a preview of. Of four channels, bgra says that they are blue,
// green, red and alpha instead of inks.
short LoadJpegDataEx(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int16_t origin,
                     int fileWidth, int fileHeight, int fileBits, bool preview, bool bgra, bool metadata);
short LoadJpegData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int16_t origin);

// The full size of the JPEG picture at the stream's position, 0 x 0 when there is none. 1 for a colour
// picture, else 0.
int GetJpegInfo(_tvk_iostream_* stream, int* width, int* height);

// A JPEG picture behind a short header of any kind.
short LoadJpegOther(_tvk_iostream_* stream, _ld_fileio* context);
