// The current entry of a minizip read handle.
#pragma once

#include <QString>
#include <optional>

#include "app/output/archive/zip/zipio.h"

namespace trovask {

const uLong zipEncryptedFlag = 0x1, zipDescriptorFlag = 0x8, zipUtf8Flag = 0x800;
const int zipMemoryLevel = 8;

struct ZipEntry {
    static std::optional<ZipEntry> current(unzFile zip);

    QString name() const;  // UTF-8, or else Latin-1
    // Copies the entry without recompressing it. "device" is the device that "to" writes to.
    bool copy(unzFile from, zipFile to, QIODevice* device) const;

    unz_file_info64 info;
    QByteArray storedName, extraField, comment;
};

// Whether an entry of this size needs ZIP64 fields, allowing for compression making it slightly longer.
bool needsZip64(quint64 size);

}  // namespace trovask
