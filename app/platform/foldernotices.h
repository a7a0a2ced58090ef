// The system's notices that entries of a folder came or went, for a thread without an event loop. None comes
// for what other machines do on a network drive.
#pragma once

#include <QDeadlineTimer>
#include <QHash>
#include <QSet>
#include <QString>
#include <QVector>

struct inotify_event;

class FolderNotices {
public:
    static constexpr int allFolders = -1;  // notices were lost

    typedef QPair<int, QString> Entry;  // a folder's number and a name in it
    struct Changes {
        QSet<int> folders;
        QVector<Entry> removed;  // deleted or moved to another folder; the name may be in use again
    };

    FolderNotices();
    ~FolderNotices();
    FolderNotices(const FolderNotices&) = delete;
    FolderNotices& operator=(const FolderNotices&) = delete;

    // The folder's number, the same for every call about one folder; 0 when it cannot be watched. Blocks
    // while the folder's drive does not answer.
    int watch(const QString& folder);
    void unwatch(int folder);

    // Ends with the first notice, the deadline or a call of wake(). Writing into a file is no change.
    Changes wait(QDeadlineTimer deadline);
    void wake();  // from any thread

    // A program has written to the file and not closed it, as of the last wait().
    bool isBeingWritten(const Entry& file) const;

private:
    void take(const inotify_event& event, Changes& changes);

    const int m_notices, m_wakeUp;
    QHash<Entry, QDeadlineTimer> m_written;
    uint32_t m_lastMove = 0;
};
