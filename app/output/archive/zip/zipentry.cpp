#include "app/output/archive/zip/zipentry.h"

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

bool ZipEntry::copy(unzFile from, zipFile to) const
{
    // With a data descriptor, which minizip does not write, the password check of an entry works differently.
    if (info.flag & zipEncryptedFlag && info.flag & zipDescriptorFlag)
        return false;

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
    return zipOpenNewFileInZip4_64(
               to, storedName.constData(), &attributes, local.constData(), uInt(local.size()),
               central.constData(), uInt(central.size()), comment.constData(), method, level, raw, -MAX_WBITS,
               zipMemoryLevel, Z_DEFAULT_STRATEGY, nullptr, 0, info.version, info.flag & ~zipDescriptorFlag,
               needsZip64(info.uncompressed_size)) == ZIP_OK &&
           copyStoredData(from, to, info.compressed_size) &&
           zipCloseFileInZipRaw64(to, info.uncompressed_size, info.crc) == ZIP_OK &&
           unzCloseCurrentFile(from) == UNZ_OK;
}

}  // namespace trovask
