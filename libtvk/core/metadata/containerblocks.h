// Metadata as containers hold it that know the kind of each block: EXIF is a bare TIFF structure there.
#pragma once

#include "libtvk/core/module.h"

// Some programs leave the name "Exif" in front of the structure, as JPEG files need it.
void tvkAddTiffAsExif(_ld_fileio* context, const void* data, size_t size);

// Photoshop's image resources without the name that JPEG files put in front of them.
void tvkAddImageResources(_ld_fileio* context, const void* data, size_t size);
// IPTC records without the Photoshop resource that JPEG files hold them in.
void tvkAddBareIptc(_ld_fileio* context, const void* data, size_t size);

struct tvkBlock {
    const unsigned char* data;
    size_t size;  // 0 when there is nothing to write
};

// The first block of the type, when the save parameters keep it; EXIF without its name.
tvkBlock tvkBlockToWrite(const _sv_fileio& context, int type);
