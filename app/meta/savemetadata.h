// Writes IPTC and XMP into a JPEG, PNG or TIFF file, preserving everything else. The functions return the
// library's result codes, tvkNoFormat for other formats. On failure the file is unchanged.
#pragma once

#include "app/meta/iptc/iptc.h"

// Loads the file's complete IPTC block and XMP packet into an empty list. Edits must start from these.
short LoadIPTC_XMP(const char* path, _tvk_metadatentry** list);

bool isFirstPacket(const _tvk_metadatentry* list, const void* xmp, int size);

// A null block or packet is left unchanged; a block of length 0 is removed. The packet has no JPEG signature,
// as in a metadata list.
short SaveIPTC_XMP(const char* path, const unsigned char* block, int length, const void* xmp, int size);
short SaveXmp(const char* path, const void* xmp, int size);
// An empty record removes the texts. The file's other image resources are kept. If IPTC and XMP were marked
// as in sync and a changed packet is passed too, they remain so.
short SaveIPTC(const char* path, const IPTC_DATA* record, const void* xmp, int size);
