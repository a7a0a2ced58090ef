// A file's path and stat() data ("facts"). A plain value that is passed between threads.
#pragma once

#include <QString>

struct FileFacts {
    QString path() const { return folder + name; }
    bool isHidden() const { return !name.isEmpty() && name[0] == '.'; }

    QString folder;  // ends with "/"; empty for a bare file name
    QString name;
    QString target;  // a symlink's final target; otherwise null
    qint64 size = 0;
    qint64 read = 0, modified = 0, created = 0;  // milliseconds since 1970
    bool isRead = false;                         // if false, only folder, name and isFolder are valid
    bool exists = false;
    bool isFolder = false, isFile = false, isLink = false;  // isFolder and isFile follow symlinks
};

FileFacts factsOfName(const QString& path);  // does not access the disk
// Fills in the stat() data. A path that does not exist is neither folder nor file.
void readFacts(FileFacts& facts);

// Saves memory by making consecutive files of a folder share one QString for the folder's path.
class SharedFolder {
public:
    void share(FileFacts& facts)
    {
        if (facts.folder == m_folder)
            facts.folder = m_folder;
        else
            m_folder = facts.folder;
    }

private:
    QString m_folder;
};
