// Tells whether two paths lead to one file. Cards and many network shares ignore case, and neither the
// spelling nor the inode number shows it: through FUSE each spelling has a number of its own.
//
// Where it cannot be found out, names that differ only by case are taken for one file.
#pragma once

#include <QHash>
#include <QString>
#include <optional>

// Whether two paths lead to one folder, also through two mounts that have nothing in common: a server opened
// by its name and by its address, or folders that a driver shows elsewhere. Returns nothing if it cannot be
// found out. May take a hidden entry in each that is there for a moment.
std::optional<bool> isOneFolder(const QString& a, const QString& b);

// The same text for names that a disk may take for one: such disks often take composed and decomposed letters
// for the same, too.
QString withoutCase(const QString& name);

class FileIdentity {
public:
    // The same text for all paths to a file, which need not exist yet. What was found out about a folder is
    // kept. It may take a hidden entry that is there for a moment. Links to files are not followed.
    QString of(const QString& path);

private:
    struct Folder {
        QString path;  // the same for all paths to it
        bool ignoresCase;
    };

    QString firstSpelling(const QString& canonicalFolder);

    QHash<QString, Folder> m_folders;       // by their paths as given
    QHash<QString, QStringList> m_spelled;  // the canonical paths that differ only by case
};
