// Helpers shared by the archive classes.
#pragma once

#include <QDateTime>

class QIODevice;

namespace trovask {

bool createPath(const QString& path);
bool setFileTime(const QString& path, const QDateTime& time);  // sets access and modification time
quint32 calcCRC(QIODevice* device);                            // reads a closed device in full

// Copies the rest of the source, in chunks of the buffer's size. Returns the number of bytes copied, or -1.
qint64 copyData(QIODevice* source, QIODevice* target, QByteArray& buffer);
bool closeDevice(QIODevice* device);  // false if flushing a file fails

bool traceFailure(const char* text);  // logs the text and returns false

}  // namespace trovask
