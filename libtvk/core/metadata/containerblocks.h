// Metadata blocks as typed containers store them: without JPEG's prefixes, so EXIF is a bare TIFF structure.
#pragma once

#include "libtvk/core/module.h"

// Some programs keep JPEG's "Exif" prefix in front of the structure.
void tvkAddTiffAsExif(_ld_fileio* context, const void* data, size_t size);

// Photoshop image resources without the prefix that they have in JPEG files.
void tvkAddImageResources(_ld_fileio* context, const void* data, size_t size);
// IPTC records without the Photoshop resource that wraps them in JPEG files.
void tvkAddBareIptc(_ld_fileio* context, const void* data, size_t size);

// Whether the save parameters keep this type of metadata: EXIF, IPTC, XMP or a colour profile.
bool tvkIsKept(const TVK_SAVE_PARAMS& params, int type);

struct tvkBlock {
    const unsigned char* data;
    size_t size;  // 0 when there is nothing to write
};

// The first block of the type, if the save parameters keep it; EXIF without its prefix.
tvkBlock tvkBlockToWrite(const _sv_fileio& context, int type);
