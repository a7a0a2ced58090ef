// What is known to lie in a hot folder and its subfolders, and what has come since. Files are told apart by
// their paths alone. Nearly every call goes to the disk.
#pragma once

#include <QPair>
#include <QSet>
#include <array>
#include <map>
#include <mutex>
#include <vector>

#include "app/main/hotfolders/hotfoldersettings.h"
#include "app/platform/foldernotices.h"

// A folder can be listed twice, or under two names, or be inside of another hot folder. The first to claim it
// reports its files.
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
    // Has the folders watched, and takes their present files as known.
    HotFolderSnapshot(const HotFolder& folder, const QStringList& extensions, FolderNotices& notices,
                      FolderClaims& claims);

    // Looks into the folders of these notices. New files become arrivals; the result is the files that went.
    QSet<QString> scan(const QSet<int>& changed);

    // These files went, though the next scan may find others under their names. Returns their paths.
    QSet<QString> forget(const QVector<FolderNotices::Entry>& removed);

    // The hot folder is missing or cannot be watched: no notice will tell when that ends.
    bool isUnwatched() const { return !m_folders.at(m_top).watch; }

    bool hasArrivals() const { return !m_arrivals.empty(); }
    QStringList takeResting();  // the arrivals that are complete and have not changed since the last look

    // Returns those that lie in the watched folders, with the paths that they have here.
    QSet<QString> markKnown(const QStringList& files);

private:
    typedef QPair<quint64, quint64> FolderId;
    typedef std::array<qint64, 5> Stamp;  // the size first; changes with every write

    struct Folder {
        QString claim;  // empty when its files are reported by another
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
