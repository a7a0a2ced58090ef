#include "app/output/archive/zip/zipimpl.h"

#include "app/output/archive/archivesupport.h"
#include "app/output/archive/zip/zipdevice.h"
#include "app/output/archive/zip/zipentry.h"

namespace trovask {

ZipImpl::ZipImpl()
{
    m_archiveDevice = std::make_unique<ZipDevice>(this);
}

ZipImpl::~ZipImpl()
{
    close();
}

void ZipImpl::closeHandles()
{
    if (m_unzFile)
        unzClose(std::exchange(m_unzFile, nullptr));
    if (m_zipFile) {
        const qint64 length =
            finishZip(std::exchange(m_zipFile, nullptr), m_image->device(), m_entryCount, m_comment);
        if (length < 0 || !m_image->truncate(length))
            setFailed();
    }
}

// Leaves the reading handle open, at the first entry. A missing or empty file is an archive without entries.
bool ZipImpl::readDirectory()
{
    m_entries.clear();
    m_entryCount = 0;
    m_comment.clear();
    if (m_image->device()->size() == 0)
        return true;

    m_unzFile = unzOpenWithIODevice(m_image->device());
    unz_global_info64 global;
    if (!m_unzFile || unzGetGlobalInfo64(m_unzFile, &global) != UNZ_OK)
        return false;
    m_comment.resize(int(global.size_comment));
    if (unzGetGlobalComment(m_unzFile, m_comment.data(), global.size_comment) != m_comment.size())
        return false;

    for (; m_entryCount < global.number_entry; ++m_entryCount) {
        const int step = m_entryCount ? unzGoToNextFile(m_unzFile) : unzGoToFirstFile(m_unzFile);
        unz64_file_pos position;
        if (step != UNZ_OK || unzGetFilePos64(m_unzFile, &position) != UNZ_OK)
            return false;
        if (const QString name = currentName(); !m_entries.contains(name))
            m_entries.insert(name, position);
    }
    unzGoToFirstFile(m_unzFile);
    return true;
}

bool ZipImpl::changeModeTo(Mode mode)
{
    closeHandles();
    if (mode == CLOSED)
        return true;
    // Never overwrite an archive that cannot be read.
    if (!readDirectory()) {
        closeHandles();
        return traceFailure("open: failed to open archive's QIODevice* for decompress");
    }
    if (mode == DECOMPRESS || mode == REMOVE)
        return true;

    closeHandles();
    if (m_image->makeWritable())
        m_zipFile = zipOpenWithIODevice(m_image->device(),
                                        m_entryCount ? APPEND_STATUS_ADDINZIP : APPEND_STATUS_CREATE);
    return m_zipFile || traceFailure("open: failed to open archive's QIODevice* for add/create");
}

void ZipImpl::noteNewEntry(const QString& name)
{
    m_entries.insert(name, {});
    ++m_entryCount;
    m_isModified = true;
}

bool ZipImpl::firstFile()
{
    if (!ensureInMode(DECOMPRESS))
        return traceFailure("Couldn't change mode for firstFile");
    return (m_entryCount && unzGoToFirstFile(m_unzFile) == UNZ_OK) ||
           traceFailure("firstFile: failed to go to first file");
}

bool ZipImpl::nextFile()
{
    if (!ensureInMode(DECOMPRESS))
        return traceFailure("Couldn't change mode for nextFile");
    return (m_entryCount && unzGoToNextFile(m_unzFile) == UNZ_OK) ||
           traceFailure("nextFile: failed to go to next file");
}

bool ZipImpl::gotoFile(const QString& name)
{
    if (name.isEmpty())
        return traceFailure("gotoFile: fileName is empty!");
    if (!ensureInMode(DECOMPRESS))
        return traceFailure("Couldn't change mode for gotoFile");
    if (!m_entries.contains(name))
        return false;
    m_archiveDevice->close();
    // With duplicate names, an iterator at the second entry must not jump back to the first.
    unz64_file_pos position;
    if (unzGetFilePos64(m_unzFile, &position) == UNZ_OK && currentName() == name)
        return true;
    return unzGoToFilePos64(m_unzFile, &m_entries[name]) == UNZ_OK;
}

bool ZipImpl::containsFile(const QString& name)
{
    if (name.isEmpty())
        return traceFailure("containsFile: fileName is empty!");
    return (m_mode != CLOSED || ensureInMode(DECOMPRESS)) && m_entries.contains(name);
}

QString ZipImpl::currentName() const
{
    const auto entry = ZipEntry::current(m_unzFile);
    return entry ? entry->name() : QString();
}

QDateTime ZipImpl::currentTime() const
{
    const auto entry = ZipEntry::current(m_unzFile);
    if (!entry)
        return {};
    const tm_unz& time = entry->info.tmu_date;
    return QDateTime(QDate(int(time.tm_year), int(time.tm_mon) + 1, int(time.tm_mday)),
                     QTime(int(time.tm_hour), int(time.tm_min), int(time.tm_sec)));
}

bool ZipImpl::removeFiles(const QStringList& names)
{
    if (!ensureInMode(REMOVE))
        return traceFailure("Couldn't change mode for removeFile");
    const bool isAnyThere = std::any_of(names.begin(), names.end(),
                                        [&](const QString& name) { return m_entries.contains(name); });
    const bool isRemoved = isAnyThere && m_image->rewrite([&](QIODevice* target) {
        const bool isCopied = copyEntriesExcept(names, target);
        closeHandles();  // before the old image is destroyed
        return isCopied;
    });
    m_isModified |= isRemoved;
    ensureInMode(CLOSED);
    return isRemoved;
}

// If no entry is kept, the target stays empty.
bool ZipImpl::copyEntriesExcept(const QStringList& names, QIODevice* target)
{
    const QSet<QString> removed(names.begin(), names.end());
    zipFile zip = nullptr;
    quint64 kept = 0;
    bool isCopied = true;
    for (quint64 i = 0; isCopied && i < m_entryCount; ++i) {
        const auto entry =
            i == 0 || unzGoToNextFile(m_unzFile) == UNZ_OK ? ZipEntry::current(m_unzFile) : std::nullopt;
        if (entry && removed.contains(entry->name()))
            continue;
        if (!zip)
            zip = zipOpenWithIODevice(target, APPEND_STATUS_CREATE);
        isCopied = entry && zip && entry->copy(m_unzFile, zip, target);
        ++kept;
    }
    return (!zip || finishZip(zip, target, kept, m_comment) >= 0) && isCopied;
}

}  // namespace trovask
