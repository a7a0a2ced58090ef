// Watches folders for added and removed entries with inotify, for threads without an event loop. Changes made
// by other machines on a network drive are not reported.
#pragma once

#include <QDeadlineTimer>
#include <QHash>
#include <QSet>
#include <QString>
#include <QVector>

struct inotify_event;

class FolderNotices {
public:
    static constexpr int allFolders = -1;  // reported when events were lost, or a disk has come or gone

    typedef QPair<int, QString> Entry;  // a folder's watch descriptor and a name in it
    struct Changes {
        QSet<int> folders;
        QVector<Entry> removed;  // deleted or moved to another folder; the name may be in use again
    };

    FolderNotices();
    ~FolderNotices();
    FolderNotices(const FolderNotices&) = delete;
    FolderNotices& operator=(const FolderNotices&) = delete;

    // Returns the watch descriptor, always the same for one folder, or 0 on failure. Blocks while the
    // folder's drive is unresponsive.
    int watch(const QString& folder);
    void unwatch(int folder);

    // Returns on the first event, at the deadline, or when wake() is called. Writing to a file is not
    // reported as a change.
    Changes wait(QDeadlineTimer deadline);
    void wake();  // from any thread

    // A program has written to the file and not closed it, as of the last wait().
    bool isBeingWritten(const Entry& file) const;
    // How often a disk of this number went that held a watched folder. Another may have the number now.
    int timesGone(quint64 device) const { return m_timesGone.value(device); }

private:
    void take(const inotify_event& event, Changes& changes);

    const int m_notices, m_wakeUp, m_mounts;
    QHash<int, quint64> m_devices;  // of the watched folders
    QHash<quint64, int> m_timesGone;
    QHash<Entry, QDeadlineTimer> m_written;
    uint32_t m_lastMove = 0;
};
