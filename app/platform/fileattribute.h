// A file's times and permissions, to restore after rewriting it or to copy to a file derived from it.
#pragma once

#include <sys/stat.h>

#include <QString>

class QDateTime;

class MyFileAttribute {
public:
    enum Part : unsigned {
        Attributes = 1,  // who may read and write the file
        Times = 2,
        AllTimes = 4,  // same as Times: Linux cannot set the creation time
    };

    MyFileAttribute() = default;
    // With toRewrite, a read-only file is made writable; applying Attributes restores its protection.
    explicit MyFileAttribute(const QString& path, bool toRewrite = false);

    bool isOk() const { return m_isOk; }
    bool isReadOnly() const;  // for this user, when the attributes were read
    bool hasChanged() const;  // size or modification time differ from those read
    void setModifiedDate(const QDateTime& date);

    // parts is a mask of Part bits. Does nothing unless isOk().
    void copyTo(const QString& target, unsigned parts) const;
    void applyChanges(unsigned parts) const { copyTo(m_path, parts); }  // to the file itself

private:
    QString m_path;
    bool m_isOk = false;
    bool m_isReadOnly = false;
    struct stat m_status = {};
    timespec m_times[2] = {};  // access and modification
};
