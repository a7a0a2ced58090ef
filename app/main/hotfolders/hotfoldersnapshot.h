// The known contents of a hot folder and its subfolders, and the files that have arrived since. Files are
// identified by their paths alone. Nearly every call accesses the disk.
#pragma once

#include <QPair>
#include <QSet>
#include <array>
#include <map>
#include <mutex>
#include <vector>

#include "app/main/hotfolders/hotfoldersettings.h"
#include "app/platform/foldernotices.h"

// A folder can be listed twice, have two names, or lie inside another hot folder. Only the first snapshot to
// claim it reports its files.
class FolderClaims {
public:
    bool claim(const QString& canonicalPath);
    void release(const QString& canonicalPath);

private:
    std::mutex m_mutex;
    QSet<QString> m_claimed;
};

class HotFolderSnapshot {
public:
    // Starts watching the folders, and treats the files already in them as known.
    HotFolderSnapshot(const HotFolder& folder, const QStringList& extensions, FolderNotices& notices,
                      FolderClaims& claims);

    // Rescans the folders with these watch descriptors. New files become arrivals; returns the removed files.
    QSet<QString> scan(const QSet<int>& changed);

    // Forgets removed files, so that new ones with the same names are noticed. Returns their paths.
    QSet<QString> forget(const QVector<FolderNotices::Entry>& removed);

    // The hot folder is missing or cannot be watched; no notification will say when that changes.
    bool isUnwatched() const { return !m_folders.at(m_top).watch; }

    bool hasArrivals() const { return !m_arrivals.empty(); }
    QStringList takeResting();  // the arrivals that are complete and have not changed since the last look

    // Returns those of the files that lie in the watched folders, with their paths as spelled here.
    QSet<QString> markKnown(const QStringList& files);

private:
    typedef QPair<quint64, quint64> FolderId;
    typedef std::array<qint64, 5> Stamp;  // the size first; changes with every write

    struct Folder {
        QString claim;  // empty if another snapshot reports its files
        int watch = 0;
        FolderId id;
        bool isListed = false;  // from then on unknown files are new
        QSet<QString> known;    // names, also those of arrivals
    };
    struct Arrival {
        QString path;
        Stamp stamp;
    };

    void scanFolder(const QString& path, Folder& folder, QSet<QString>& gone);
    void scanSubFolders(const QStringList& names, bool areNew, QSet<QString>& gone);
    bool isAccepted(const QString& name) const;
    bool isUnfinished(const Arrival& arrival) const;
    void dropArrivals(const QSet<QString>& paths);

    const QString m_top;  // folder paths end with "/"
    const bool m_isRecursive;
    const QStringList m_extensions;
    FolderNotices& m_notices;
    FolderClaims& m_claims;
    std::map<QString, Folder> m_folders;
    std::vector<Arrival> m_arrivals;
};
