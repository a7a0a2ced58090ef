#include "app/output/archive/zip/zipentry.h"

#include <QDataStream>
#include <QtEndian>

namespace trovask {

namespace {

// minizip writes these sizes and offsets itself.
QByteArray withoutZip64Block(const QByteArray& extraField)
{
    const quint16 zip64Block = 1;
    QByteArray rest;
    for (int at = 0; extraField.size() - at >= 4;) {
        const int size = 4 + qFromLittleEndian<quint16>(extraField.data() + at + 2);
        if (qFromLittleEndian<quint16>(extraField.data() + at) != zip64Block)
            rest += extraField.mid(at, size);
        at += size;
    }
    return rest;
}

bool copyStoredData(unzFile from, zipFile to, quint64 size)
{
    QByteArray piece(1 << 16, Qt::Uninitialized);
    for (int count; (count = unzReadCurrentFile(from, piece.data(), unsigned(piece.size()))) > 0;) {
        if (zipWriteInFileInZip(to, piece.constData(), unsigned(count)) != ZIP_OK)
            return false;
        size -= quint64(count);
    }
    return size == 0;
}

// The descriptor follows the entry's data. minizip writes none, but starts the next entry at the device's
// current position.
bool writeDataDescriptor(QIODevice* device, const unz_file_info64& info)
{
    QDataStream out(device);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint32(0x08074b50) << quint32(info.crc);
    if (needsZip64(info.uncompressed_size))
        out << quint64(info.compressed_size) << quint64(info.uncompressed_size);
    else
        out << quint32(info.compressed_size) << quint32(info.uncompressed_size);
    return out.status() == QDataStream::Ok;
}

}  // namespace

bool needsZip64(quint64 size)
{
    return size + size / 1000 >= 0xffffffff;
}

std::optional<ZipEntry> ZipEntry::current(unzFile zip)
{
    ZipEntry entry;
    unz_file_info64& info = entry.info;
    if (unzGetCurrentFileInfo64(zip, &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK)
        return {};
    entry.storedName.resize(int(info.size_filename));
    entry.extraField.resize(int(info.size_file_extra));
    entry.comment.resize(int(info.size_file_comment));
    if (unzGetCurrentFileInfo64(zip, nullptr, entry.storedName.data(), info.size_filename,
                                entry.extraField.data(), info.size_file_extra, entry.comment.data(),
                                info.size_file_comment) != UNZ_OK)
        return {};
    return entry;
}

QString ZipEntry::name() const
{
    const QByteArray bytes = storedName.constData();  // up to a zero byte
    const QString text = QString::fromUtf8(bytes);
    return text.toUtf8() == bytes ? text : QString::fromLatin1(bytes);
}

bool ZipEntry::copy(unzFile from, zipFile to, QIODevice* device) const
{
    // An encrypted entry must keep its data descriptor: the flag determines how the password is checked.
    const uLong flags = info.flag & zipEncryptedFlag ? info.flag : info.flag & ~zipDescriptorFlag;

    const int raw = 1;
    int method, level;
    if (unzOpenCurrentFile2(from, &method, &level, raw) != UNZ_OK)
        return false;
    QByteArray local(qMax(0, unzGetLocalExtrafield(from, nullptr, 0)), '\0');
    if (unzGetLocalExtrafield(from, local.data(), unsigned(local.size())) != local.size())
        return false;
    local = withoutZip64Block(local);
    const QByteArray central = withoutZip64Block(extraField);

    const zip_fileinfo attributes = {{}, info.dosDate, info.internal_fa, info.external_fa};
    return zipOpenNewFileInZip4_64(to, storedName.constData(), &attributes, local.constData(),
                                   uInt(local.size()), central.constData(), uInt(central.size()),
                                   comment.constData(), method, level, raw, -MAX_WBITS, zipMemoryLevel,
                                   Z_DEFAULT_STRATEGY, nullptr, 0, info.version, flags,
                                   needsZip64(info.uncompressed_size)) == ZIP_OK &&
           copyStoredData(from, to, info.compressed_size) &&
           zipCloseFileInZipRaw64(to, info.uncompressed_size, info.crc) == ZIP_OK &&
           (!(flags & zipDescriptorFlag) || writeDataDescriptor(device, info)) &&
           unzCloseCurrentFile(from) == UNZ_OK;
}

}  // namespace trovask
