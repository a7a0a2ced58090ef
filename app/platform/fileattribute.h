// A file's times and permissions, to be put back after it was rewritten or carried to a file made from it.
#pragma once

#include <sys/stat.h>

#include <QString>

class QDateTime;

class MyFileAttribute {
public:
    enum Part : unsigned {
        Attributes = 1,  // who may read and write the file
        Times = 2,
        AllTimes = 4,  // the same: Linux cannot set the time of creation
    };

    MyFileAttribute() = default;
    // A file that is to be rewritten is made writable; Attributes puts its protection back.
    explicit MyFileAttribute(const QString& path, bool toRewrite = false);

    bool isOk() const { return m_isOk; }
    bool isReadOnly() const;  // for this user, when the attributes were read
    bool hasChanged() const;  // the file was written to or replaced since then
    void setModifiedDate(const QDateTime& date);

    // Parts are or-ed. Without attributes nothing happens.
    void copyTo(const QString& target, unsigned parts) const;
    void applyChanges(unsigned parts) const { copyTo(m_path, parts); }  // to the file itself

private:
    QString m_path;
    bool m_isOk = false;
    bool m_isReadOnly = false;
    struct stat m_status = {};
    timespec m_times[2] = {};  // access and modification
};
