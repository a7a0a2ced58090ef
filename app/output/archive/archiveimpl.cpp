#include "app/output/archive/archiveimpl.h"

#include <QDir>

#include "app/core/files/safewrite.h"
#include "app/output/archive/archivedevice.h"
#include "app/output/archive/archivesupport.h"
#include "app/output/trace.h"
#include "libtvk/api/result.h"

namespace trovask {

namespace {

const int defaultBufferSize = 10240;
const char* const modeNames[] = {"CLOSED", "CREATE", "ADD", "REMOVE", "DECOMPRESSS"};

bool leavesFolder(const QString& name)
{
    return name.startsWith('/') || name.split('/').contains("..");
}

}  // namespace

ArchiveImpl::ArchiveImpl() : m_buffer(defaultBufferSize, '\0') {}

ArchiveImpl::~ArchiveImpl() = default;

bool ArchiveImpl::setIODevice(QIODevice* device)
{
    return setImage(device ? std::make_unique<IOCompressorImpl>(device) : nullptr);
}

bool ArchiveImpl::setFileName(const QString& path)
{
    return setImage(std::make_unique<FileImage>(path));
}

bool ArchiveImpl::setImage(std::unique_ptr<ArchiveImage> image)
{
    if (m_isOpen)
        return traceFailure("setIODevice: close archive first before setting IO device!");
    m_image = std::move(image);
    return m_image != nullptr;
}

void ArchiveImpl::setBufferSize(int size)
{
    if (m_mode == CLOSED)
        m_buffer.resize(qMax(1, size));
    else
        qWarning("can't set buffer size on an open archive");
}

bool ArchiveImpl::open()
{
    if (!m_image)
        return traceFailure("open: need to assign archive io device name before opening!");
    if (!std::exchange(m_isOpen, true))
        m_isModified = m_hasFailed = false;
    return true;
}

bool ArchiveImpl::close(bool toDisk)
{
    if (!m_isOpen)
        return true;
    ensureInMode(CLOSED);
    const bool isWritten = !m_hasFailed && (!m_isModified || m_image->flushBuffer(toDisk));
    m_image.reset();
    m_isOpen = false;
    return isWritten;
}

bool ArchiveImpl::ensureInMode(Mode mode)
{
    if (mode == m_mode)
        return true;
    qCDebug(outputTrace, "Change mode to %s,", modeNames[mode]);
    if (!open())
        return false;
    m_archiveDevice->close();
    const bool isChanged = changeModeTo(mode);
    m_mode = isChanged ? mode : CLOSED;
    return isChanged;
}

bool ArchiveImpl::addFile(const QString& name, QIODevice* source, const QDateTime& time)
{
    if (!source)
        return traceFailure("addFile - cannot add NULL file");
    if (!ensureInMode(ADD))
        return traceFailure("Couldn't change mode for addFile");
    if (containsFile(name)) {
        qWarning("File already exists in the archive!");
        return false;
    }
    // Open the source first: an entry cannot be undone once it is begun.
    if (!source->open(QIODevice::ReadOnly))
        return traceFailure("addFile: failed to open file!");
    const qint64 size = source->isSequential() ? 0 : source->size();

    ArchiveDevice& entry = *m_archiveDevice;
    entry.close();
    entry.setAddFileName(name);
    entry.setAddFileTime(time);
    entry.setAddFileIODevice(source);
    bool isAdded = entry.open(QIODevice::WriteOnly) || traceFailure("addFile: failed open device");
    if (isAdded) {
        m_hasFailed |= copyData(source, &entry, m_buffer) < size;
        entry.close();
        isAdded = !m_hasFailed || traceFailure("addFile: failed writing to archive.");
    }
    source->close();
    entry.setAddFileName({});
    entry.setAddFileTime({});
    entry.setAddFileIODevice(nullptr);
    return isAdded;
}

bool ArchiveImpl::removeAll()
{
    if (!m_image || !ensureInMode(CLOSED) || !m_image->rewrite([](QIODevice*) { return true; }))
        return false;
    m_isModified = true;
    return true;
}

bool ArchiveImpl::extractFile(const QString& name, QIODevice* target)
{
    if (name.isEmpty()) {
        qWarning("ExtractFile - no file name specified");
        return false;
    }
    if (!gotoFile(name)) {
        qCDebug(outputTrace, "extract: failed to find file %s", qPrintable(name));
        return false;
    }
    ArchiveDevice& entry = *m_archiveDevice;
    if (!entry.open(QIODevice::ReadOnly))
        return traceFailure("extractFile: failed to open current file");

    bool isExtracted = target->open(QIODevice::WriteOnly) && copyData(&entry, target, m_buffer) >= 0;
    isExtracted &= closeDevice(target);
    entry.close();
    return (isExtracted && entry.wasIntact()) || traceFailure("extractFile: failed to write to device!");
}

bool ArchiveImpl::extractFile(const QString& name, const QDir& dir, const QString& newName, QString* outPath)
{
    if (!gotoFile(name))
        return traceFailure("extractFile: file is not a member of this archive");
    if (newName.isEmpty() && leavesFolder(name))
        return traceFailure("extractFile: the name leads out of the folder");
    const QString path = dir.filePath(newName.isEmpty() ? name : newName);
    if (outPath)
        *outPath = path;
    if (name.endsWith('/'))
        return createPath(path);

    SafeWrite output;
    if (!createPath(QFileInfo(path).path()) || !output.begin(path))
        return traceFailure("extractFile: failed to open output device");
    QFile file(output.path());
    if (!extractFile(name, &file))
        return false;
    setFileTime(output.path(), currentTime());
    return output.commit() == tvkOk;
}

bool ArchiveImpl::extractAll(const QDir& dir)
{
    if (!ensureInMode(DECOMPRESS))
        return traceFailure("Couldn't change mode for extractAll");
    for (ArchiveIterator entry = begin(); !(*entry).isEmpty(); ++entry) {
        qCDebug(outputTrace, "extractFile: file %s", qPrintable(*entry));
        if (!entry.extractFile(dir)) {
            qWarning("extractFile: failed %s", qPrintable(*entry));
            return false;
        }
    }
    return true;
}

QStringList ArchiveImpl::files()
{
    QStringList names;
    for (bool isEntry = firstFile(); isEntry; isEntry = nextFile())
        names += currentName();
    return names;
}

ArchiveDevice* ArchiveImpl::device(const QString& name)
{
    if (name.isEmpty() || !m_isOpen) {
        qWarning(name.isEmpty() ? "device: file name not specified" : "device: archive not opened");
        return nullptr;
    }
    m_archiveDevice->close();
    const bool exists = containsFile(name);
    m_archiveDevice->setAddFileName(exists ? QString() : name);
    if (exists && !gotoFile(name))
        qCDebug(outputTrace, "device: failed to goto file %s", qPrintable(name));
    return m_archiveDevice.get();
}

ArchiveIterator ArchiveImpl::begin()
{
    return ArchiveIterator(this, firstFile() ? currentName() : QString());
}

ArchiveIterator ArchiveImpl::find(const QString& name)
{
    return ArchiveIterator(this, gotoFile(name) ? name : QString());
}

}  // namespace trovask
