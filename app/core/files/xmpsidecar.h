// XMP packets in files of their own, beside the picture.
#pragma once

#include <QString>
#include <functional>

class XmpMeta;
struct _tvk_metadatentry;

// The kinds of pictures that are looked up.
struct XmpSidecars {
    bool jpeg = true, png = true, cameraRaw = true, movies = true, others = true;
};

// The user's choice. Start-up sets it before another thread runs.
inline XmpSidecars wantedSidecars;

namespace TVK {

// Puts the packet before the others of the list. False when there is none.
bool addXmpSidecar(const QString& path, const XmpSidecars& kinds, _tvk_metadatentry** list);

// Changes the sidecar that readers take, or makes one: named like the picture with ".xmp" added, or in place
// of its extension. False, and it stays as it is, when it cannot be read or written, or is another picture's.
bool writeXmpSidecar(const QString& path, bool replacesExtension,
                     const std::function<void(XmpMeta& packet, bool isNew)>& change);

}  // namespace TVK
