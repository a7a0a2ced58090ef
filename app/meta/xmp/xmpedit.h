// The XMP of a picture that several steps prepare for a file. It is parsed when the first of them asks for
// it, and written once: on small pictures either takes longer than the pixels.
#pragma once

#include <optional>

#include "app/meta/xmp/xmpmeta.h"

class XmpEdit {
public:
    explicit XmpEdit(_tvk_metadatentry*& list) : m_list(list) {}

    XmpMeta& packet();
    // Whether the stored packet contains one of the words. Most need no change, and so no parsing.
    bool mentions(std::initializer_list<const char*> words) const;

    // False if there are changes that cannot be written. The stored packet then stays as it was.
    bool write();

private:
    _tvk_metadatentry*& m_list;
    std::optional<XmpMeta> m_packet;
};
