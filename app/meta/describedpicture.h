// What people have written about a picture, in formats that cannot hold all kinds of metadata.
#pragma once

#include <QString>

#include "app/meta/iptc/iptccoding.h"
#include "libtvk/api/bitmap.h"

// Whether the parts (tvkPart bits) of the picture hold captions, keywords, names, places or clipping paths.
// What cameras and programs write by themselves does not count.
bool holdsWords(const TVK_BITMAP& picture, uint32_t parts);

// For formats that hold XMP but no IPTC. Fields that exist only as IPTC are added to the XMP. The IPTC
// entries are removed, unless they hold what XMP cannot take, or contradict it.
Decoding moveIptcToXmp(_tvk_metadatentry*& list);

// For formats without the named texts of PNG files: moves them to their counterparts in XMP, if the output
// takes any. What is left are words of people that have no place.
void moveTextsToXmp(_tvk_metadatentry*& list, bool takesXmp);

// For formats without comments. False if it has no place.
bool copyCommentToXmp(_tvk_metadatentry*& list, const QString& comment);
