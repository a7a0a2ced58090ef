// Looks for files on a thread of its own.
#pragma once

#include <QObject>
#include <QStringList>
#include <memory>
#include <thread>
#include <vector>

#include "iteminfo.h"

typedef std::unique_ptr<ItemInfo> FoundFile;

// What to look for.
enum class Search {
    AllFiles,              // the files, and all that lie in the folders and below
    Pictures,              // only pictures; those of a folder before those below it
    FolderContent,         // one folder's files and folders, with their sizes and dates
    FolderTree,            // the files of a folder and all below, with their sizes and dates
    FolderTreeWithHidden,  // also those of hidden folders
    ArchiveContent,        // the paths are an archive and a folder inside it
};

class FileLister : public QObject {
    Q_OBJECT

public:
    explicit FileLister(QObject* parent);
    ~FileLister() override;

    void end();  // for good, with all searches

    void start(const QStringList& paths, Search search);  // one search follows the other
    void cancel();
    bool isBusy() const { return m_isBusy; }  // until finished() comes
    void wait();                              // for the end of all searches; finished() comes during the call

    std::vector<FoundFile> take();
    QStringList takeFolders();  // that were looked into

signals:
    void found();     // there is something to take, and more to come
    void finished();  // all searches have ended, and the rest can be taken
    void hasNews();   // from the thread

private:
    struct State;

    void run();
    void deliver();

    std::unique_ptr<State> m_state;
    std::thread m_thread;
    bool m_isBusy = false;
};
