// The file behind a list entry, either on disk or inside an archive.
#pragma once

#include <QDateTime>
#include <memory>

#include "app/filelist/items/filefacts.h"

// Lets callers ask the same questions of a disk file and of an archive entry without knowing which
// one they hold.
class ItemInfo {
public:
    virtual ~ItemInfo() = default;

    // Copies the object with its real type when only a base pointer is at hand. The caller owns
    // the copy.
    virtual std::unique_ptr<ItemInfo> clone() const = 0;

    virtual QString filePath() const = 0;
    virtual QString fileName() const = 0;
    // The folder without its trailing slash, or "." if there is none.
    virtual QString path() const = 0;
    virtual QString suffix() const = 0;
    virtual QString completeSuffix() const = 0;
    // For a disk file QFileInfo resolves links and returns an empty string if the file does not
    // exist. An archive entry returns its stored path unchanged.
    virtual QString canonicalFilePath() const = 0;
    virtual QString baseName() const = 0;
    virtual QString completeBaseName() const = 0;
    virtual bool isDir() const = 0;
    virtual bool isFile() const = 0;
    virtual bool isHidden() const = 0;
    virtual bool isSymLink() const = 0;
    virtual qint64 size() const = 0;
    virtual QDateTime lastRead() const = 0;
    virtual QDateTime lastModified() const = 0;
    virtual QDateTime birthTime() const = 0;  // falls back to the time of the last change

    // Takes a new path, or a new name in the same folder. An empty string only re-reads the file's facts.
    virtual void setFile(const QString& name) = 0;
};

// Returns cached values: only canonicalFilePath and setFile access the disk.
class ItemFileInfo : public ItemInfo {
public:
    explicit ItemFileInfo(const FileFacts& facts) : m_facts(facts) {}

    const FileFacts& facts() const { return m_facts; }
    // Replaces the whole set, including folder and name, so the object may stand for another file
    // afterwards.
    void setFacts(const FileFacts& facts) { m_facts = facts; }

    std::unique_ptr<ItemInfo> clone() const override;
    QString filePath() const override { return m_facts.path(); }
    QString fileName() const override { return m_facts.name; }
    QString path() const override;
    QString suffix() const override;
    QString completeSuffix() const override;
    QString canonicalFilePath() const override;
    QString baseName() const override;
    QString completeBaseName() const override;
    bool isDir() const override { return m_facts.isFolder; }
    bool isFile() const override { return m_facts.isFile; }
    bool isHidden() const override { return m_facts.isHidden(); }
    bool isSymLink() const override { return m_facts.isLink; }
    qint64 size() const override { return m_facts.size; }
    QDateTime lastRead() const override;
    QDateTime lastModified() const override;
    QDateTime birthTime() const override;
    void setFile(const QString& name) override;

private:
    // Folder and name are held apart, which lets setFile change the name alone.
    FileFacts m_facts;
};

// Plain values that describe one entry, so copying it needs no access to the archive.
struct ArchiveEntry {
    QString archivePath;
    QString entryPath;  // inside the archive, as it is stored there
    qint64 size = 0;
    QDateTime birthTime, modified;
    bool isDir = false;
};

// Answers from the stored entry alone and does not open the archive or touch the disk.
class ItemArchiveInfo : public ItemInfo {
public:
    explicit ItemArchiveInfo(const ArchiveEntry& entry) : m_entry(entry) {}

    // Not part of the base class, so callers need this type to learn which archive holds the
    // entry.
    QString archivePath() const { return m_entry.archivePath; }

    std::unique_ptr<ItemInfo> clone() const override;
    QString filePath() const override { return m_entry.entryPath; }
    QString fileName() const override;
    QString path() const override;
    QString suffix() const override;
    QString completeSuffix() const override;
    QString canonicalFilePath() const override { return m_entry.entryPath; }
    QString baseName() const override;
    QString completeBaseName() const override;
    bool isDir() const override { return m_entry.isDir; }
    // Whatever is not a folder counts as a file here, whereas a disk file has a separate flag for
    // each.
    bool isFile() const override { return !m_entry.isDir; }
    bool isHidden() const override { return false; }
    bool isSymLink() const override { return false; }
    qint64 size() const override { return m_entry.size; }
    // The entry holds no access time, so the time of the last change stands in for it.
    QDateTime lastRead() const override { return m_entry.modified; }
    QDateTime lastModified() const override { return m_entry.modified; }
    QDateTime birthTime() const override { return m_entry.birthTime; }
    // Does nothing: the entry keeps the path and values it was built with, and callers get no sign
    // of that.
    void setFile(const QString&) override {}

private:
    ArchiveEntry m_entry;
};
