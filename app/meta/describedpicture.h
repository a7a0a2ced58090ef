// What people have written about a picture, in formats that cannot hold all kinds of metadata.
#pragma once

#include "libtvk/api/metadata.h"

// Whether the IPTC or XMP data hold captions, keywords, names or places.
bool describesPicture(const _tvk_metadatentry* list);
// Whether the EXIF data hold a caption, comment, title or keywords.
bool describesPictureInExif(const _tvk_metadatentry* list);

// For formats that hold XMP but no IPTC. Fields that exist only as IPTC are added to the XMP. The IPTC
// entries are removed, unless they hold texts that XMP cannot take.
void moveIptcToXmp(_tvk_metadatentry*& list);
