// An iterator over the entries of an open archive.
#pragma once

#include <QString>

class QDir;
class QIODevice;

namespace trovask {

class ArchiveDevice;
class ArchiveImpl;

class ArchiveIterator {
public:
    explicit ArchiveIterator(ArchiveImpl* archive = nullptr, const QString& name = {})
        : m_archive(archive), m_name(name)
    {
    }

    const QString& operator*() const { return m_name; }  // empty past the last entry
    ArchiveIterator& operator++();
    // All iterators past the end are equal.
    bool operator==(const ArchiveIterator& other) const;
    bool operator!=(const ArchiveIterator& other) const { return !(*this == other); }

    ArchiveDevice* device() const;
    bool extractFile(const QDir& dir, const QString& newName = {}) const;
    bool extractFile(QIODevice* target) const;

private:
    ArchiveImpl* m_archive;
    QString m_name;
};

}  // namespace trovask
