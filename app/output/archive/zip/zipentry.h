// The entry that a reading handle of minizip stands at.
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
    // As it is stored, without compressing it again. The device is the one that the writing handle is on.
    bool copy(unzFile from, zipFile to, QIODevice* device) const;

    unz_file_info64 info;
    QByteArray storedName, extraField, comment;
};

// Whether an entry of that size needs ZIP64 fields, also when compressing makes it a little longer.
bool needsZip64(quint64 size);

}  // namespace trovask
