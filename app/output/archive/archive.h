// An archive in a file or on a device. Operations open it on demand; nothing throws.
//
// Changes are written only by close(), in one step and only if all of them succeeded.
#pragma once

#include <QObject>
#include <QStringList>
#include <memory>

#include "app/output/archive/archiveiterator.h"

class QFile;

namespace trovask {

class Archive : public QObject {
    Q_OBJECT

public:
    enum Type { NONE, ZIP };
    Q_ENUM(Type)

    Archive();
    Archive(const QString& archiveName, const Type& type);
    Archive(QIODevice* device, const Type& type);  // the device is not owned; close() forgets it
    ~Archive() override;                           // closes

    // Name and password take effect at the next open.
    bool setArchiveName(const QString& name);
    void setPassword(const QString& password) { m_password = password; }
    bool setType(Type type);  // only once
    Type type() const { return m_type; }
    bool valid() const { return m_impl != nullptr; }
    void setBufferSize(int size);

    bool open();  // if no type is set, detects it by content, then by name
    // Returns false if the changes could not be written. With toDisk they are synced, to survive a power cut.
    bool close(bool toDisk = false);
    void discard();  // closes without writing

    // An existing entry is never replaced. The first two take the entry's name and time from the file.
    bool addFile(const QString& path);
    bool addFile(QFile& file);
    bool addFile(const QString& name, QIODevice* device);
    bool addFile(const QString& name, QByteArray& data);
    bool addFiles(const QStringList& paths);  // a failure does not stop the others

    bool removeFile(const QString& name);
    bool removeFiles(const QStringList& names);
    bool removeAll();  // the archive must be open

    bool extractAll(const QDir& dir);
    bool extractFile(const QString& name, const QDir& dir, const QString& newName = {});
    bool extractFile(const QString& name, QByteArray& data);
    bool extractFile(const QString& name, QIODevice* device);

    // A device for reading the entry, or for writing it if it does not exist yet. Usable until close().
    ArchiveDevice* device(const QString& name);
    QStringList files();
    ArchiveIterator begin();
    ArchiveIterator end();
    ArchiveIterator find(const QString& name);

private:
    std::unique_ptr<ArchiveImpl> m_impl;
    QString m_archiveName, m_password;
    QIODevice* m_device = nullptr;
    Type m_type = NONE;
};

}  // namespace trovask
