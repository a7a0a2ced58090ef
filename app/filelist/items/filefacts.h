// What the disk tells of a file without opening it. Threads hand these records to each other.
#pragma once

#include <QString>

struct FileFacts {
    QString path() const { return folder + name; }
    bool isHidden() const { return !name.isEmpty() && name[0] == '.'; }

    QString folder;  // ends with "/"; empty for names without one
    QString name;
    QString target;  // what a link leads to in the end; else null
    qint64 size = 0;
    qint64 read = 0, modified = 0, created = 0;  // milliseconds since 1970
    bool isRead = false;                         // otherwise only the names count, and isFolder
    bool exists = false;
    bool isFolder = false, isFile = false, isLink = false;  // a link is also what it leads to
};

FileFacts factsOfName(const QString& path);  // without a look at the disk
// Asks the disk. What does not exist is neither folder nor file.
void readFacts(FileFacts& facts);

// Lets the files of a folder share the folder's text.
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
