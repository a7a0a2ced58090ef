// minizip on a Qt device. The handles open the device, and close it when they are closed.
#pragma once

#include <minizip/unzip.h>
#include <minizip/zip.h>

#include <QByteArray>

class QIODevice;

namespace trovask {

zipFile zipOpenWithIODevice(QIODevice* device, int append);  // APPEND_STATUS_CREATE or _ADDINZIP
unzFile unzOpenWithIODevice(QIODevice* device);

// Closes the write handle. Returns the length of the archive, or -1.
qint64 finishZip(zipFile zip, QIODevice* device, quint64 entryCount, const QByteArray& comment);

}  // namespace trovask
