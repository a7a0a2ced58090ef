// The base of all archive types: mode handling, and the operations that need only an entry device.
#pragma once

#include <QDateTime>
#include <QStringList>

#include "app/output/archive/archiveimage.h"
#include "app/output/archive/archiveiterator.h"

namespace trovask {

class ArchiveImpl {
public:
    enum Mode { CLOSED, CREATE, ADD, REMOVE, DECOMPRESS };  // CREATE keeps existing entries, like ADD

    ArchiveImpl();
    virtual ~ArchiveImpl();  // subclass destructors must call close()

    // Set the archive's location. Allowed only while it is closed.
    bool setIODevice(QIODevice* device);
    bool setFileName(const QString& path);
    void setPassword(const QString& password) { m_password = password; }
    const QString& password() const { return m_password; }
    void setBufferSize(int size);

    bool open();
    bool isOpen() const { return m_isOpen; }
    bool close(bool toDisk = false);  // false if changes were not written; forgets the location
    bool ensureInMode(Mode mode);
    void setFailed() { m_hasFailed = true; }  // marks the image as corrupt: it is never written back

    bool addFile(const QString& name, QIODevice* source, const QDateTime& time);
    virtual bool removeFiles(const QStringList& names) = 0;
    bool removeAll();

    bool extractFile(const QString& name, QIODevice* target);
    // Rejects entries whose names would escape the folder.
    bool extractFile(const QString& name, const QDir& dir, const QString& newName, QString* outPath);
    bool extractAll(const QDir& dir);

    QStringList files();
    ArchiveDevice* device(const QString& name);
    ArchiveIterator begin();
    ArchiveIterator find(const QString& name);

    // The first three set the current entry.
    virtual bool firstFile() = 0;
    virtual bool nextFile() = 0;
    virtual bool gotoFile(const QString& name) = 0;
    virtual bool containsFile(const QString& name) = 0;
    virtual QString currentName() const = 0;
    virtual QDateTime currentTime() const = 0;

protected:
    virtual bool changeModeTo(Mode mode) = 0;  // a failure leaves the archive in mode CLOSED

    std::unique_ptr<ArchiveImage> m_image;
    std::unique_ptr<ArchiveDevice> m_archiveDevice;  // made by the subclass
    Mode m_mode = CLOSED;
    bool m_isModified = false;

private:
    bool setImage(std::unique_ptr<ArchiveImage> image);

    QByteArray m_buffer;
    QString m_password;
    bool m_isOpen = false, m_hasFailed = false;
};

}  // namespace trovask
