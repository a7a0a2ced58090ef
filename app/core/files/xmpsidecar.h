// XMP packets in files of their own, beside the picture.
#pragma once

#include <QString>
#include <functional>

class XmpMeta;
struct _tvk_metadatentry;

// The kinds of pictures for which sidecars are looked up.
struct XmpSidecars {
    bool jpeg = true, png = true, cameraRaw = true, movies = true, others = true;
};

// The user's choice. Start-up sets it before another thread runs.
inline XmpSidecars wantedSidecars;

namespace TVK {

// Inserts the sidecar's packet at the front of the list. False if there is no sidecar.
bool addXmpSidecar(const QString& path, const XmpSidecars& kinds, _tvk_metadatentry** list);

// Modifies the sidecar that readers would use, or creates one: the picture's name with ".xmp" appended, or
// replacing its extension. Returns false, and changes nothing, if the sidecar cannot be read or written or
// belongs to another picture.
bool writeXmpSidecar(const QString& path, bool replacesExtension,
                     const std::function<void(XmpMeta& packet, bool isNew)>& change);

}  // namespace TVK
