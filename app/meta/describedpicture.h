// What people have written about a picture, in formats that cannot hold all kinds of metadata.
#pragma once

#include <QString>

#include "app/meta/iptc/iptccoding.h"
#include "libtvk/api/bitmap.h"
#include "libtvk/core/metadata/namedtexts.h"

// Whether the parts (tvkPart bits) of the picture hold captions, keywords, names, places or clipping paths.
// What cameras and programs write by themselves does not count.
bool holdsWords(const TVK_BITMAP& picture, uint32_t parts);

// For formats that hold XMP, but not the other places for words. These functions add to the XMP what only the
// other place has. They return false if it has more than XMP can take, or contradicts it.
bool copyIptcToXmp(const _tvk_metadatentry* list, XmpMeta& xmp, Decoding* decoding);
bool copyCommentToXmp(XmpMeta& xmp, const QString& comment);
// The named texts of PNG files. Returns those without a counterpart in XMP.
std::vector<tvkNamedText> copyTextsToXmp(const std::vector<tvkNamedText>& texts, XmpMeta& xmp);

// Whether the comment says anything, and not the same as the EXIF caption.
bool needsPlace(const _tvk_metadatentry* list, const QString& comment);

// What is left are words of people.
void removeMachineTexts(const _tvk_metadatentry* list, std::vector<tvkNamedText>* texts);
