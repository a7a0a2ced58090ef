/*
 * Declares the JPEG XR loader, writer and list of accepted pixel types.
 */
#pragma once

#include "libtvk/core/module.h"

short LoadJpegXR(_tvk_iostream_* stream, _ld_fileio* context);
short SaveJpegXR(const char* path, _sv_fileio* context);
void JpegXRGetFormat(_tvk_savetype* types);
