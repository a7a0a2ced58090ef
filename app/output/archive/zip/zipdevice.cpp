#include "app/output/archive/zip/zipdevice.h"

#include "app/output/archive/archivesupport.h"
#include "app/output/archive/zip/zipentry.h"
#include "app/output/archive/zip/zipimpl.h"
#include "app/output/trace.h"

namespace trovask {

namespace {

// Unzip programs read names as UTF-8 only if the archive was made on Unix; its entries then need permissions.
const uLong madeOnUnix = 0x0314;
const uLong ordinaryFile = 0100644ul << 16;
const qint64 largestPiece = 1 << 30;  // minizip counts in 32 bits

// The zip format can store the years 1980 to 2107.
tm_zip zipTime(const QDateTime& when)
{
    const QDateTime local = when.toLocalTime();
    const QDate date = qBound(QDate(1980, 1, 1), local.date(), QDate(2107, 12, 31));
    const QTime time = local.time();
    tm_zip fields;
    fields.tm_sec = time.second();
    fields.tm_min = time.minute();
    fields.tm_hour = time.hour();
    fields.tm_mday = date.day();
    fields.tm_mon = date.month() - 1;
    fields.tm_year = date.year();
    return fields;
}

}  // namespace

bool ZipDevice::openEntry(ArchiveImpl::Mode mode)
{
    if (!m_archive->ensureInMode(mode))
        return traceFailure("ZipDevice::open failed to change mode");
    m_reader.reset();
    m_writer.reset();
    const QByteArray password = m_archive->password().toUtf8();
    if (mode != ArchiveImpl::DECOMPRESS)
        return beginNewEntry(password);
    return openCurrentEntry(password) || traceFailure("ZipDevice::open: failed to open first file");
}

bool ZipDevice::openCurrentEntry(const QByteArray& password)
{
    const auto entry = ZipEntry::current(m_archive->m_unzFile);
    if (!entry || !(entry->info.flag & zipEncryptedFlag))
        return unzOpenCurrentFile(m_archive->m_unzFile) == UNZ_OK;
    m_reader = std::make_unique<EncryptedReader>(m_archive->m_unzFile, password);
    return m_reader->begin(entry->info);
}

bool ZipDevice::beginNewEntry(const QByteArray& password)
{
    const QByteArray name = m_addFileName.toUtf8();
    if (name.isEmpty() || name.size() > 0xffff || m_archive->containsFile(m_addFileName))
        return traceFailure("ZipDevice::open: set file name first!");
    QIODevice* const source = m_addFileIODevice;
    quint32 crc = 0;
    if (!password.isEmpty()) {
        if (!source || source->isSequential()) {
            qWarning("ZipDevice::open: streams and encrypted zip archives not supported");
            return false;
        }
        source->close();
        crc = calcCRC(source);
        if (!source->open(ReadOnly))
            return false;
        m_writer = std::make_unique<EncryptedWriter>(m_archive->m_zipFile, password);
    }

    m_total = 0;
    m_isZip64 = source && needsZip64(quint64(source->size()));
    const QDateTime time = m_addFileTime.isValid() ? m_addFileTime : QDateTime::currentDateTime();
    const zip_fileinfo attributes = {zipTime(time), 0, 0, ordinaryFile};
    const bool raw = m_writer != nullptr;
    const uLong flags = zipUtf8Flag | (m_writer ? zipEncryptedFlag : 0);
    if (zipOpenNewFileInZip4_64(m_archive->m_zipFile, name.constData(), &attributes, nullptr, 0, nullptr, 0,
                                nullptr, Z_DEFLATED, Z_DEFAULT_COMPRESSION, raw, -MAX_WBITS, zipMemoryLevel,
                                Z_DEFAULT_STRATEGY, nullptr, 0, madeOnUnix, flags, m_isZip64) != ZIP_OK ||
        (m_writer && !m_writer->begin(crc))) {
        m_archive->setFailed();
        return traceFailure("ZipDevice::open: failed open new file in archive");
    }
    m_archive->noteNewEntry(m_addFileName);
    return true;
}

bool ZipDevice::closeEntry()
{
    if (isReadable()) {
        // minizip verifies the checksum only if the entry was read to its end.
        const auto entry = ZipEntry::current(m_archive->m_unzFile);
        const bool isWhole = entry && pos() == size() && (!m_reader || m_reader->crc() == entry->info.crc);
        return unzCloseCurrentFile(m_archive->m_unzFile) == UNZ_OK && isWhole;
    }
    const bool isClosed = m_writer ? m_writer->finish() : zipCloseFileInZip(m_archive->m_zipFile) == ZIP_OK;
    const bool isWritten = isClosed && (m_isZip64 || !needsZip64(quint64(m_total)));
    if (!isWritten)
        m_archive->setFailed();
    return isWritten;
}

qint64 ZipDevice::size() const
{
    if (!isReadable())
        return 0;
    const auto entry = ZipEntry::current(m_archive->m_unzFile);
    return entry ? qint64(entry->info.uncompressed_size) : -1;
}

qint64 ZipDevice::pos() const
{
    if (!isReadable())
        return m_total;
    return m_reader ? m_reader->length() : qint64(unztell64(m_archive->m_unzFile));
}

QString ZipDevice::fileName() const
{
    return m_archive->currentName();
}

qint64 ZipDevice::readData(char* data, qint64 maxSize)
{
    const unsigned size = unsigned(qMin(maxSize, largestPiece));
    const int count =
        m_reader ? m_reader->read(data, size) : unzReadCurrentFile(m_archive->m_unzFile, data, size);
    if (count < 0)
        qCDebug(outputTrace, "readBlock: file read failed! %d", count);
    return qMax(-1, count);
}

qint64 ZipDevice::writeData(const char* data, qint64 size)
{
    size = qMin(size, largestPiece);
    if (m_writer ? !m_writer->write(data, unsigned(size))
                 : zipWriteInFileInZip(m_archive->m_zipFile, data, unsigned(size)) != ZIP_OK) {
        m_archive->setFailed();
        qCDebug(outputTrace, "writeBlock: failed!");
        return -1;
    }
    m_total += size;
    return size;
}

}  // namespace trovask
