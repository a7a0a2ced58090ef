// Watches one hot folder on its own thread. Only program exit waits for that thread, and with a timeout, so a
// hanging network folder blocks neither the window nor the other hot folders.
#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

#include "app/main/hotfolders/hotfoldersnapshot.h"
#include "app/platform/foldernotices.h"

struct HotFolderWaits {      // milliseconds
    int scan = 1000;         // after the first notification
    int rest = 3000;         // since a new file has changed last
    int sharedScan = 5000;   // between two looks at a folder on another computer
    int sharedRest = 25000;  // there sizes and dates can be as old as 20 seconds
};

class HotFolderWatch {
public:
    enum News { Watching, NewFiles };
    typedef std::function<void(News)> Listener;  // called on the thread, never after end()

    static std::shared_ptr<HotFolderWatch> start(const HotFolder& folder, const QStringList& extensions,
                                                 HotFolderWaits waits, std::shared_ptr<FolderClaims> claims,
                                                 Listener listener);

    QStringList takeNewFiles(QHash<QString, QString>& places);  // see HotFolders::places
    QStringList newFiles();                                     // also those that are still written
    bool hasNewFiles();
    // Looks at the folder at once. The second waits until that is done.
    void look();
    void awaitLook(QDeadlineTimer deadline);
    void markKnown(const QStringList& outputs);
    void awaitChange(const QStringList& files, const QStringList& others);

    void retire();  // stops looking, and ends once the files already found have been taken
    void end();
    bool hasEnded();

private:
    struct Requests;
    struct Schedule;

    void run(HotFolderSnapshot& snapshot, HotFolderWaits waits);
    std::optional<Requests> takeRequests(const HotFolderSnapshot& snapshot);
    void awaitChanges(HotFolderSnapshot& snapshot, const Requests& requests, int rest, Schedule& schedule);
    static bool looksUnasked(const HotFolderSnapshot& snapshot, const Requests& requests);
    void lookAtFolders(HotFolderSnapshot& snapshot, const Requests& requests, Schedule& schedule);
    void handOver(HotFolderSnapshot& snapshot, const QList<QStringList>& outputs, int rest);
    void addPending(const QStringList& files, const HotFolderSnapshot& snapshot);
    void dropPending(const QSet<QString>& paths);
    void notify(News news);

    FolderNotices m_notices;
    std::mutex m_mutex;   // guards the members below; never held during disk access
    Listener m_listener;  // null after end()
    bool m_isRetired = false, m_isLookWanted = false;
    std::condition_variable m_hasLooked;
    QStringList m_arrivals, m_pendingFiles;
    QString m_folder, m_place;  // the hot folder, as given and without links
    QHash<QString, HotFolderSnapshot::Stamp> m_pendingStamps, m_takenStamps;
    std::vector<HotFolderSnapshot::Seen> m_broken;
    QList<QStringList> m_outputs;  // of each run; pending files are held back until they were compared
};
