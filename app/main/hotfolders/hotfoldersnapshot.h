// The known contents of a hot folder and its subfolders, and the files that have arrived since. Files are
// identified by their paths alone. Nearly every call accesses the disk.
//
// A folder can be where a disk comes and goes. What a disk brings along is old, but not what has been added
// to it since it was there last.
#pragma once

#include <QElapsedTimer>
#include <QPair>
#include <QSet>
#include <array>
#include <map>
#include <mutex>
#include <optional>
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

    QString folder() const { return m_top; }
    // The same without links, at the last look.
    QString place() const { return m_place; }

    // The hot folder is missing or cannot be watched; no notification will say when that changes.
    bool isUnwatched() const { return !m_folders.at(m_top).watch; }
    // Other computers can change it. No notification tells of that, and what they write shows late.
    bool isShared() const { return m_isShared; }

    typedef std::array<qint64, 5> Stamp;  // the size first; changes with every write
    struct Seen {
        QString path;
        Stamp stamp;
        QElapsedTimer unchanged = {};
    };
    static std::optional<Stamp> stampOf(const QString& file);

    struct Listing {
        QString place;                  // the folder without links
        QString disk;                   // see volumeName
        qint64 birth;                   // when the folder was made, in nanoseconds; 0 if unknown
        QStringList files, subFolders;  // names, without the hidden ones
    };

    QStringList arrivals() const;
    // The time until an arrival can have rested for so long; -1 without arrivals.
    qint64 millisecondsToRest(qint64 rest) const;
    // The arrivals that are complete and have not changed since the last look, nor for so long.
    QStringList takeResting(qint64 rest = 0);

    // Files that were taken and turned out not to be whole. They arrive again when they change.
    void awaitChange(const std::vector<Seen>& files);
    bool awaitsChange() const { return !m_broken.empty(); }
    void lookAtBroken();

    // Returns those of the files that lie in the watched folders, with their paths as spelled here.
    QSet<QString> markKnown(const QStringList& files);

private:
    typedef QPair<quint64, quint64> FolderId;

    struct Folder {
        QString claim;  // empty if another snapshot reports its files
        int watch = 0;
        FolderId id;
        bool isListed = false;  // from then on unknown files are new
        QSet<QString> known;    // names, also those of arrivals
        QString disk;
        std::map<QString, QSet<QString>> knownAway;  // the same of disks and folders that were here before
        qint64 birth = 0;
        QString mount;  // another one whenever the disk has been away
    };
    std::optional<Listing> list(const QString& path) const;
    void scanFolder(const QString& path, Folder& folder, QSet<QString>& gone);
    void changeDisk(const QString& path, Folder& folder, const QString& disk);
    void changeFolder(const QString& path, Folder& folder, qint64 birth, QSet<QString>& gone);
    void exchangeKnown(const QString& path, Folder& folder, const QString& last, const QString& next);
    void lose(const QString& folder, const QSet<QString>& names, QSet<QString>& gone);
    void scanSubFolders(const QStringList& names, bool areNew, QSet<QString>& gone);
    void addArrival(const QString& path, const Stamp& stamp);
    void forgetName(const QString& path);
    std::vector<QSet<QString>*> knownIn(const QString& folder);
    bool isAccepted(const QString& name) const;
    bool isUnfinished(const Seen& arrival) const;
    void dropArrivals(const QSet<QString>& paths);

    QString findOutputFolder(const QString& folder, const QStringList& names);

    const QString m_top;  // folder paths end with "/"
    QString m_place;
    const bool m_isRecursive;
    QSet<QString> m_waiting;  // new files from the last session
    const QStringList m_extensions;
    FolderNotices& m_notices;
    FolderClaims& m_claims;
    // Those away went with their disks, or were removed while another disk of theirs was away.
    std::map<QString, Folder> m_folders, m_foldersAway;
    std::vector<Seen> m_arrivals, m_broken;
    QElapsedTimer m_look;  // since the latest one
    bool m_isShared = false;
};
