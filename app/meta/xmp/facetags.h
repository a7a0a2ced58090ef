// The places of people and other things in a picture, beside their names in XMP. They are parts of its width
// and height, so that only moved content makes them wrong.
#pragma once

struct _tvk_metadatentry;
class XmpMeta;

// Long packets are stored in parts, and the places may lie in any. To be called before the packet is read.
void joinFaceTags(_tvk_metadatentry*& list);

// Makes them follow a picture that was turned upright, and now is wider than high or not; `orientation` is
// what the EXIF tag said before. Returns whether there were any.
bool turnFaceTags(XmpMeta& xmp, int orientation, bool isWide);

// For a picture whose content has moved otherwise. The names stay.
void removeFacePlaces(_tvk_metadatentry*& list);
