#include "app/output/archive/archivesupport.h"

#include <utime.h>
#include <zlib.h>

#include <QDir>

#include "app/output/trace.h"

namespace trovask {

bool createPath(const QString& path)
{
    return path.isEmpty() || QDir().mkpath(path);
}

bool setFileTime(const QString& path, const QDateTime& time)
{
    const utimbuf times = {time.toSecsSinceEpoch(), time.toSecsSinceEpoch()};
    return time.isValid() && utime(QFile::encodeName(path), &times) == 0;
}

quint32 calcCRC(QIODevice* device)
{
    uLong crc = crc32(0, nullptr, 0);
    if (!device || !device->open(QIODevice::ReadOnly))
        return quint32(crc);
    char piece[10000];
    for (qint64 size; (size = device->read(piece, sizeof piece)) > 0;)
        crc = crc32(crc, reinterpret_cast<Bytef*>(piece), uInt(size));
    device->close();
    return quint32(crc);
}

qint64 copyData(QIODevice* source, QIODevice* target, QByteArray& buffer)
{
    for (qint64 copied = 0;;) {
        const qint64 size = source->read(buffer.data(), buffer.size());
        if (size == 0)
            return copied;
        if (size < 0 || target->write(buffer.constData(), size) != size)
            return -1;
        copied += size;
    }
}

bool closeDevice(QIODevice* device)
{
    auto* const file = qobject_cast<QFileDevice*>(device);
    const bool isFlushed = !file || !file->isWritable() || file->flush();
    device->close();
    return isFlushed;
}

bool traceFailure(const char* text)
{
    qCDebug(outputTrace, "%s", text);
    return false;
}

}  // namespace trovask
