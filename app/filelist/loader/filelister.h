// Lists files on a background thread.
#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>
#include <memory>
#include <vector>

#include "app/filelist/items/itemdata.h"

typedef std::unique_ptr<ItemData> FoundFile;  // the thread keeps no reference to it

// What to look for.
enum class Search {
    AllFiles,              // the given files, and all files in the given folders, recursively
    Pictures,              // pictures only, recursively; a folder's files before its subfolders
    FolderContent,         // one folder's files and folders
    FolderTree,            // a folder's files, recursively
    FolderTreeWithHidden,  // the same, including hidden folders
    ArchiveContent,        // the paths are an archive and a folder inside it
};

class FileLister : public QObject {
    Q_OBJECT

public:
    explicit FileLister(QObject* parent);
    ~FileLister() override;

    void end();  // cancels all searches and refuses new ones

    // Queues a search. withFacts also reads sizes and dates, which is slower.
    void start(const QStringList& paths, Search search, bool withFacts = true);
    void cancel();
    bool isBusy() const { return m_pause.isActive(); }  // until finished() is emitted
    void wait(int milliseconds);  // for all searches to end; emits finished() or found()

    std::vector<FoundFile> take();
    QStringList takeFolders();  // the folders that were scanned

signals:
    void found();     // partial results may be available from take()
    void finished();  // all searches have ended; take() returns the rest
    void threadEnded();

private:
    struct Searches;

    void deliver();

    std::shared_ptr<Searches> m_searches;  // null for none
    QTimer m_pause;
    bool m_hasEnded = false;
};
