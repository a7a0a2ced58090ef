/*
 * A front for the implementation object that does the real work on an archive. Nearly all
 * operations call open() first, which returns at once if the archive is open already, and
 * otherwise settles the type, passes on the name or device and the password, and opens the
 * implementation. The type is fixed once an implementation exists. Closing hands over to the
 * implementation, which reports whether the changes were written.
 */
#include "app/output/archive/archive.h"

#include <QBuffer>
#include <QFileInfo>

#include "app/output/archive/archivefactory.h"
#include "app/output/archive/archiveimpl.h"
#include "app/output/trace.h"

namespace trovask {

Archive::Archive() = default;

Archive::Archive(const QString& archiveName, const Type& type) : m_archiveName(archiveName)
{
    setType(type);
}

Archive::Archive(QIODevice* device, const Type& type) : m_device(device)
{
    setType(type);
}

Archive::~Archive()
{
    // Pending changes are written here too, and a failure goes unnoticed. Call close() to learn
    // the result, or discard() to drop them.
    close();
}

bool Archive::setArchiveName(const QString& name)
{
    m_archiveName = name;
    return true;
}

bool Archive::setType(Type type)
{
    // An unsupported type leaves no implementation behind, so another call may still set a
    // different one.
    if (m_impl) {
        qWarning("Cannot change Archive type");
        return false;
    }
    m_type = type;
    m_impl = ArchiveFactory::instance()->create(type);
    if (!m_impl)
        qWarning("Archive Type not supported: %i", int(type));
    return valid();
}

void Archive::setBufferSize(int size)
{
    if (m_impl)
        m_impl->setBufferSize(size);
}

bool Archive::open()
{
    if (m_impl && m_impl->isOpen())
        return true;
    // If both a name and a device are set, the name wins.
    const bool hasName = !m_archiveName.isEmpty();
    if (!m_impl) {
        QFile file(m_archiveName);
        const Type byContent = fromPeek(hasName ? &file : m_device);
        // A file that does not exist yet has no content to look at, so its name decides: "new.ZIP"
        // becomes a ZIP archive.
        if (!setType(byContent != NONE ? byContent : fromName(m_archiveName)))
            return false;
    }
    if (hasName)
        m_impl->setFileName(m_archiveName);
    else
        m_impl->setIODevice(m_device);
    m_impl->setPassword(m_password);
    return m_impl->open();
}

bool Archive::close(bool toDisk)
{
    // The device may be deleted by its owner from now on, so no pointer to it is kept.
    m_device = nullptr;
    return !m_impl || m_impl->close(toDisk);
}

void Archive::discard()
{
    // Has to come before close(), which would otherwise write the changes.
    if (m_impl)
        m_impl->setFailed();
    close();
}

bool Archive::addFile(const QString& path)
{
    QFile file(path);
    return addFile(file);
}

bool Archive::addFile(QFile& file)
{
    qCDebug(outputTrace, "addFile: file %s", qPrintable(file.fileName()));
    // The entry is named by the path just as the QFile holds it, including any directories.
    return open() && m_impl->addFile(file.fileName(), &file, QFileInfo(file).lastModified());
}

bool Archive::addFile(const QString& name, QIODevice* device)
{
    return open() && m_impl->addFile(name, device, {});
}

bool Archive::addFile(const QString& name, QByteArray& data)
{
    QBuffer buffer(&data);
    return addFile(name, &buffer);
}

bool Archive::addFiles(const QStringList& paths)
{
    bool areAdded = true;
    // The operator &= does not short-circuit, so each file is tried even after a failure.
    for (const QString& path : paths)
        areAdded &= addFile(path);
    return areAdded;
}

bool Archive::removeFile(const QString& name)
{
    return removeFiles({name});
}

bool Archive::removeFiles(const QStringList& names)
{
    return open() && m_impl->removeFiles(names);
}

bool Archive::removeAll()
{
    return m_impl && m_impl->removeAll();
}

bool Archive::extractAll(const QDir& dir)
{
    return open() && m_impl->extractAll(dir);
}

bool Archive::extractFile(const QString& name, const QDir& dir, const QString& newName)
{
    return open() && m_impl->extractFile(name, dir, newName, nullptr);
}

bool Archive::extractFile(const QString& name, QByteArray& data)
{
    QBuffer buffer(&data);
    return extractFile(name, &buffer);
}

bool Archive::extractFile(const QString& name, QIODevice* device)
{
    return open() && m_impl->extractFile(name, device);
}

ArchiveDevice* Archive::device(const QString& name)
{
    return open() ? m_impl->device(name) : nullptr;
}

QStringList Archive::files()
{
    return open() ? m_impl->files() : QStringList();
}

ArchiveIterator Archive::begin()
{
    // If opening fails, begin() equals end() and a loop over the entries does nothing.
    return open() ? m_impl->begin() : end();
}

ArchiveIterator Archive::end()
{
    return ArchiveIterator();
}

ArchiveIterator Archive::find(const QString& name)
{
    return open() ? m_impl->find(name) : end();
}

}  // namespace trovask
