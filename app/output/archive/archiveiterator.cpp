#include "app/output/archive/archiveiterator.h"

#include "app/output/archive/archivedevice.h"

namespace trovask {

ArchiveIterator& ArchiveIterator::operator++()
{
    m_name = m_archive && m_archive->nextFile() ? m_archive->currentName() : QString();
    return *this;
}

bool ArchiveIterator::operator==(const ArchiveIterator& other) const
{
    return m_name == other.m_name && (m_name.isEmpty() || m_archive == other.m_archive);
}

ArchiveDevice* ArchiveIterator::device() const
{
    return m_archive ? m_archive->device(m_name) : nullptr;
}

bool ArchiveIterator::extractFile(const QDir& dir, const QString& newName) const
{
    return m_archive && m_archive->extractFile(m_name, dir, newName, nullptr);
}

bool ArchiveIterator::extractFile(QIODevice* target) const
{
    return m_archive && m_archive->extractFile(m_name, target);
}

}  // namespace trovask
