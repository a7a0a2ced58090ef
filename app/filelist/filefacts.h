// What the disk tells of a file without opening it. Threads hand these records to each other.
#pragma once

#include <QString>

struct FileFacts {
    QString path() const { return folder + name; }
    bool isHidden() const { return name.startsWith('.'); }

    QString folder;  // ends with "/"; the files of a folder share the text
    QString name;
    QString target;  // what a link leads to in the end; else null
    qint64 size = 0;
    qint64 read = 0, modified = 0, created = 0;             // milliseconds since 1970
    bool isRead = false;                                    // otherwise only the names and isFolder count
    bool isFolder = false, isFile = false, isLink = false;  // a link is also what it leads to
};

// Names only, without a look at the disk.
FileFacts factsOfName(const QString& path, bool isFolder = false);
// These ask the disk. A missing file is neither folder nor file.
void readFacts(FileFacts& facts);
FileFacts readFacts(const QString& path);
