// Small services that the archive classes share.
#pragma once

#include <QDateTime>

class QIODevice;

namespace trovask {

bool createPath(const QString& path);
bool setFileTime(const QString& path, const QDateTime& time);  // of access and modification
quint32 calcCRC(QIODevice* device);                            // of the whole content of a closed device

// Up to the end of the source, in pieces of the buffer's size. The bytes copied, or -1.
qint64 copyData(QIODevice* source, QIODevice* target, QByteArray& buffer);
bool closeDevice(QIODevice* device);  // false when a file does not take what was still buffered

bool traceFailure(const char* text);  // always false

}  // namespace trovask
