// Looks for files on a thread of its own.
#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>
#include <memory>
#include <vector>

#include "app/filelist/items/itemdata.h"

typedef std::unique_ptr<ItemData> FoundFile;  // the thread keeps nothing of it

// What to look for.
enum class Search {
    AllFiles,              // the files, and all that lie in the folders and below
    Pictures,              // only pictures; those of a folder before those below it
    FolderContent,         // one folder's files and folders
    FolderTree,            // the files of a folder and all below
    FolderTreeWithHidden,  // also those of hidden folders
    ArchiveContent,        // the paths are an archive and a folder inside it
};

class FileLister : public QObject {
    Q_OBJECT

public:
    explicit FileLister(QObject* parent);
    ~FileLister() override;

    void end();  // for good, with all searches

    // One search follows the other. It takes longer with the facts: sizes and dates.
    void start(const QStringList& paths, Search search, bool withFacts = true);
    void cancel();
    bool isBusy() const { return m_pause.isActive(); }  // until finished() comes
    void wait(int milliseconds);  // for the end of all searches; finished() or found() comes during the call

    std::vector<FoundFile> take();
    QStringList takeFolders();  // that were looked into

signals:
    void found();     // there may be something to take, and more to come
    void finished();  // all searches have ended, and the rest can be taken
    void threadEnded();

private:
    struct Searches;

    void deliver();

    std::shared_ptr<Searches> m_searches;  // null for none
    QTimer m_pause;
    bool m_hasEnded = false;
};
