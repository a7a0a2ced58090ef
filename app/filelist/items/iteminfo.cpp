/*
 * Derives the name parts and dates of a list entry from values cached in the entry, following the
 * rules of QFileInfo. Disk files work from stored facts and archive entries from the stored entry
 * path, and both share the helpers for suffixes and folders. In a disk file, setFile swaps the
 * path or name first and then reads the facts again, so later calls answer for the new file.
 */
#include "app/filelist/items/iteminfo.h"

#include <QFileInfo>

#include "app/meta/path.h"

namespace {

QString afterLast(const QString& text, QChar mark)
{
    const int at = text.lastIndexOf(mark);
    // Without the mark the result is a null string: "a.tar.gz" gives "gz", "README" gives nothing.
    return at < 0 ? QString() : text.mid(at + 1);
}

QString afterFirst(const QString& text, QChar mark)
{
    const int at = text.indexOf(mark);
    // The first mark counts here, so "a.tar.gz" gives "tar.gz".
    return at < 0 ? QString() : text.mid(at + 1);
}

// Converts a folder with a trailing "/" to the form that QFileInfo::path() returns.
QString pathOf(const QString& folder)
{
    if (folder.isEmpty())
        return ".";
    // The root "/" must stay as it is, while "/home/me/" becomes "/home/me".
    return folder.size() == 1 ? folder : folder.chopped(1);
}

QDateTime dateOf(const FileFacts& facts, qint64 milliseconds)
{
    // A missing file gets an invalid date, since its milliseconds would otherwise pass for a real
    // time.
    return facts.exists ? QDateTime::fromMSecsSinceEpoch(milliseconds) : QDateTime();
}

}  // namespace

std::unique_ptr<ItemInfo> ItemFileInfo::clone() const
{
    return std::make_unique<ItemFileInfo>(*this);
}

QString ItemFileInfo::path() const
{
    return pathOf(m_facts.folder);
}

QString ItemFileInfo::suffix() const
{
    return afterLast(m_facts.name, '.');
}

QString ItemFileInfo::completeSuffix() const
{
    return afterFirst(m_facts.name, '.');
}

QString ItemFileInfo::canonicalFilePath() const
{
    return QFileInfo(filePath()).canonicalFilePath();
}

QString ItemFileInfo::baseName() const
{
    // Without a dot, indexOf returns -1 and left(-1) returns the whole name, so "README" stays
    // "README".
    return m_facts.name.left(m_facts.name.indexOf('.'));
}

QString ItemFileInfo::completeBaseName() const
{
    return m_facts.name.left(m_facts.name.lastIndexOf('.'));
}

QDateTime ItemFileInfo::lastRead() const
{
    return dateOf(m_facts, m_facts.read);
}

QDateTime ItemFileInfo::lastModified() const
{
    return dateOf(m_facts, m_facts.modified);
}

QDateTime ItemFileInfo::birthTime() const
{
    return dateOf(m_facts, m_facts.created);
}

void ItemFileInfo::setFile(const QString& name)
{
    if (name.contains('/'))
        m_facts = factsOfName(name);
    else if (!name.isEmpty())
        m_facts.name = name;
    // Runs for an empty name too, which leaves the path alone.
    readFacts(m_facts);
}

std::unique_ptr<ItemInfo> ItemArchiveInfo::clone() const
{
    return std::make_unique<ItemArchiveInfo>(*this);
}

QString ItemArchiveInfo::fileName() const
{
    // Without a slash, lastIndexOf returns -1 and the text is taken from position 0, which is all
    // of it.
    return m_entry.entryPath.mid(m_entry.entryPath.lastIndexOf('/') + 1);
}

QString ItemArchiveInfo::path() const
{
    return pathOf(folderOf(m_entry.entryPath));
}

QString ItemArchiveInfo::suffix() const
{
    return afterLast(fileName(), '.');
}

QString ItemArchiveInfo::completeSuffix() const
{
    return afterFirst(fileName(), '.');
}

QString ItemArchiveInfo::baseName() const
{
    return m_entry.entryPath.left(m_entry.entryPath.indexOf('.'));
}

QString ItemArchiveInfo::completeBaseName() const
{
    return m_entry.entryPath.left(m_entry.entryPath.lastIndexOf('.'));
}
