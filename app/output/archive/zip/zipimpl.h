// Zip archives, through minizip.
#pragma once

#include <QHash>

#include "app/output/archive/archiveimpl.h"
#include "app/output/archive/zip/zipio.h"

namespace trovask {

class ZipImpl : public ArchiveImpl {
public:
    ZipImpl();
    ~ZipImpl() override;

    bool removeFiles(const QStringList& names) override;  // false if none of them exists

    bool firstFile() override;
    bool nextFile() override;
    bool gotoFile(const QString& name) override;
    bool containsFile(const QString& name) override;
    QString currentName() const override;
    QDateTime currentTime() const override;

private:
    friend class ZipDevice;

    bool changeModeTo(Mode mode) override;
    void closeHandles();
    bool readDirectory();
    bool copyEntriesExcept(const QStringList& names, QIODevice* target);
    void noteNewEntry(const QString& name);

    unzFile m_unzFile = nullptr;  // in the modes DECOMPRESS and REMOVE, unless the archive is empty
    zipFile m_zipFile = nullptr;  // in the modes CREATE and ADD

    // An index by name, rebuilt on each mode change. Searching the zip directory would make adding quadratic.
    QHash<QString, unz64_file_pos> m_entries;
    quint64 m_entryCount = 0;  // other programs may have stored a name twice
    QByteArray m_comment;
};

}  // namespace trovask
