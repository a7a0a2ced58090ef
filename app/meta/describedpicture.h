// What people have written about a picture, in formats that cannot hold all kinds of metadata.
#pragma once

#include <QString>

#include "libtvk/api/metadata.h"

// Whether the IPTC or XMP data hold captions, keywords, names or places.
bool describesPicture(const _tvk_metadatentry* list);
// Whether the EXIF data hold a caption, comment, title or keywords.
bool describesPictureInExif(const _tvk_metadatentry* list);

// For formats that hold XMP but no IPTC. Fields that exist only as IPTC are added to the XMP. The IPTC
// entries are removed, unless they hold texts that XMP cannot take, or contradict it.
void moveIptcToXmp(_tvk_metadatentry*& list);

// For formats without the named texts of PNG files: moves them to their counterparts in XMP, if the output
// takes any. What is left are words of people that have no place.
void moveTextsToXmp(_tvk_metadatentry*& list, bool takesXmp);

// For formats without comments.
void copyCommentToXmp(_tvk_metadatentry*& list, const QString& comment);
