// XMP packets in files of their own, beside the picture.
#pragma once

#include <QString>

struct _tvk_metadatentry;

// The kinds of pictures that are looked up.
struct XmpSidecars {
    bool jpeg = true, png = true, cameraRaw = true, movies = true, others = true;
};

namespace TVK {

// Puts the packet before the others of the list. False when there is none.
bool addXmpSidecar(const QString& path, const XmpSidecars& kinds, _tvk_metadatentry** list);

}  // namespace TVK
