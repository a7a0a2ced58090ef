// The system's notices that entries of a folder came or went, for a thread without an event loop. None comes
// for writing into a file, nor for what other machines do on a network drive.
#pragma once

#include <QDeadlineTimer>
#include <QSet>
#include <QString>

class FolderNotices {
public:
    static constexpr int allFolders = -1;  // notices were lost

    FolderNotices();
    ~FolderNotices();
    FolderNotices(const FolderNotices&) = delete;
    FolderNotices& operator=(const FolderNotices&) = delete;

    // The folder's number, the same for every call about one folder; 0 when it cannot be watched. Blocks
    // while the folder's drive does not answer.
    int watch(const QString& folder);
    void unwatch(int folder);

    // The folders that changed. Ends with the first notice, the deadline or a call of wake().
    QSet<int> wait(QDeadlineTimer deadline);
    void wake();  // from any thread

private:
    const int m_notices, m_wakeUp;
};
