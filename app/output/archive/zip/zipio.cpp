#include "app/output/archive/zip/zipio.h"

#include <QDataStream>
#include <QIODevice>
#include <QtEndian>

#include "app/output/archive/archivesupport.h"

namespace trovask {

namespace {

QIODevice* asDevice(voidpf stream)
{
    return static_cast<QIODevice*>(stream);
}

voidpf fopen_qiodevice_func(voidpf opaque, const void*, int mode)
{
    QIODevice::OpenMode flags = QIODevice::ReadWrite;
    if ((mode & ZLIB_FILEFUNC_MODE_READWRITEFILTER) == ZLIB_FILEFUNC_MODE_READ)
        flags = QIODevice::ReadOnly;
    else if (!(mode & ZLIB_FILEFUNC_MODE_EXISTING))
        flags |= QIODevice::Truncate;
    return opaque && asDevice(opaque)->open(flags) ? opaque : nullptr;
}

uLong fread_qiodevice_func(voidpf, voidpf stream, void* buffer, uLong size)
{
    return uLong(qMax<qint64>(0, asDevice(stream)->read(static_cast<char*>(buffer), qint64(size))));
}

uLong fwrite_qiodevice_func(voidpf, voidpf stream, const void* buffer, uLong size)
{
    return uLong(qMax<qint64>(0, asDevice(stream)->write(static_cast<const char*>(buffer), qint64(size))));
}

ZPOS64_T ftell_qiodevice_func(voidpf, voidpf stream)
{
    return ZPOS64_T(asDevice(stream)->pos());
}

long fseek_qiodevice_func(voidpf, voidpf stream, ZPOS64_T offset, int origin)
{
    QIODevice* const device = asDevice(stream);
    if (origin == ZLIB_FILEFUNC_SEEK_CUR)
        offset += ZPOS64_T(device->pos());
    else if (origin == ZLIB_FILEFUNC_SEEK_END)
        offset += ZPOS64_T(device->size());
    else if (origin != ZLIB_FILEFUNC_SEEK_SET)
        return -1;
    return qint64(offset) >= 0 && device->seek(qint64(offset)) ? 0 : -1;
}

int fclose_qiodevice_func(voidpf, voidpf stream)
{
    return closeDevice(asDevice(stream)) ? 0 : -1;
}

int ferror_qiodevice_func(voidpf, voidpf)
{
    return 0;
}

void qiodevice_fill_fopen_filefunc(zlib_filefunc64_def* table, QIODevice* device)
{
    *table = {fopen_qiodevice_func, fread_qiodevice_func,  fwrite_qiodevice_func, ftell_qiodevice_func,
              fseek_qiodevice_func, fclose_qiodevice_func, ferror_qiodevice_func, device};
}

const quint64 entriesWithoutZip64 = 0xfffe;
const int endRecordSize = 22, directorySizeAt = 12, directoryOffsetAt = 16;

// The ZIP64 end record and its locator.
QByteArray zip64End(quint64 entryCount, quint64 directorySize, quint64 directoryOffset)
{
    const quint16 version = 45;
    const quint32 disk = 0, diskCount = 1;
    const quint64 restOfRecord = 44;
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint32(0x06064b50) << restOfRecord << version << version << disk << disk << entryCount
        << entryCount << directorySize << directoryOffset;
    out << quint32(0x07064b50) << disk << directoryOffset + directorySize << diskCount;
    return bytes;
}

// minizip writes the ZIP64 end record only for large archives; those with many entries need it too.
qint64 addZip64End(QIODevice* device, qint64 length, quint64 entryCount, int commentSize)
{
    const qint64 endRecordAt = length - endRecordSize - commentSize;
    const QByteArray end = device->seek(endRecordAt) ? device->read(length - endRecordAt) : QByteArray();
    if (end.size() != length - endRecordAt)
        return -1;
    const quint64 size = qFromLittleEndian<quint32>(end.data() + directorySizeAt);
    const quint64 offset = qFromLittleEndian<quint32>(end.data() + directoryOffsetAt);
    if (offset == 0xffffffff || offset + size != quint64(endRecordAt))
        return length;  // already present
    const QByteArray newEnd = zip64End(entryCount, size, offset) + end;
    return device->seek(endRecordAt) && device->write(newEnd) == newEnd.size() ? device->pos() : -1;
}

}  // namespace

zipFile zipOpenWithIODevice(QIODevice* device, int append)
{
    zlib_filefunc64_def functions;
    qiodevice_fill_fopen_filefunc(&functions, device);
    return zipOpen2_64(nullptr, append, nullptr, &functions);
}

unzFile unzOpenWithIODevice(QIODevice* device)
{
    zlib_filefunc64_def functions;
    qiodevice_fill_fopen_filefunc(&functions, device);
    return unzOpen2_64(nullptr, &functions);
}

qint64 finishZip(zipFile zip, QIODevice* device, quint64 entryCount, const QByteArray& comment)
{
    // Not the device's size: remains of an older, longer directory may follow the archive.
    qint64 length = -1;
    const auto watch = QObject::connect(device, &QIODevice::aboutToClose, [&] { length = device->pos(); });
    const int result = zipClose(zip, comment.constData());
    QObject::disconnect(watch);
    if (result != ZIP_OK)
        return -1;
    if (entryCount <= entriesWithoutZip64)
        return length;

    if (!device->open(QIODevice::ReadWrite))
        return -1;
    length = addZip64End(device, length, entryCount, int(qstrlen(comment.constData())));
    return closeDevice(device) ? length : -1;
}

}  // namespace trovask
