// Looks for files on a thread of its own.
#pragma once

#include <QObject>
#include <QStringList>
#include <memory>
#include <thread>
#include <vector>

#include "iteminfo.h"

struct FoundFile {
    std::unique_ptr<ItemInfo> file;
    QString comment;  // from the folder's comment file
};

class FileLister : public QObject {
    Q_OBJECT

public:
    enum Search {
        AllFiles,              // the files, and all that lie in the folders and below
        Pictures,              // only pictures; those of a folder before those below it
        FolderContent,         // one folder's files and folders, with their sizes and dates
        FolderTree,            // the files of a folder and all below, with their sizes and dates
        FolderTreeWithHidden,  // also of hidden folders
        ArchiveContent,        // an archive, and a folder inside it
    };

    explicit FileLister(QObject* parent) : QObject(parent) {}
    ~FileLister() override;

    // One search follows the other. What it finds is there to take when found() comes.
    void start(const QStringList& paths, Search search);
    void cancel();
    bool isBusy() const;  // or something is left to take
    void wait() const;    // until nothing but that is left
    std::vector<FoundFile> take();

signals:
    void found();

private:
    struct State;

    void run();

    std::shared_ptr<State> m_state;
    std::thread m_thread;
};
