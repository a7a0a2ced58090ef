// IPTC and XMP written into a JPEG, PNG or TIFF file that keeps everything else. The functions return result
// codes of the library, tvkNoFormat for other files; after a failure the file is as it was.
#pragma once

#include "app/meta/iptc/iptc.h"

// The whole IPTC block and XMP packet of the file, as an empty list's entries: what a change must start from.
short LoadIPTC_XMP(const char* path, _tvk_metadatentry** list);

bool isFirstPacket(const _tvk_metadatentry* list, const void* xmp, int size);

// What is null stays as it is. A block of length 0 is removed; packets are bare, as in a metadata list.
short SaveIPTC_XMP(const char* path, const unsigned char* block, int length, const void* xmp, int size);
short SaveXmp(const char* path, const void* xmp, int size);
// An empty record removes the texts. The file's other image resources stay. IPTC and XMP that were marked as
// saying the same stay so when a changed packet comes with the record.
short SaveIPTC(const char* path, const IPTC_DATA* record, const void* xmp, int size);
