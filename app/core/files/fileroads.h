// Tells whether two files of one name are the same, seen by two roads: a server opened by its name and by its
// address, or folders that a driver shows elsewhere. Neither their paths nor their numbers show it.
#pragma once

#include <sys/types.h>

#include <QStringList>
#include <map>
#include <optional>
#include <utility>

class FileRoads {
public:
    // What every road shows, though perhaps that of some time ago: size and date.
    typedef std::pair<qint64, qint64> Looks;
    static std::optional<Looks> looksOf(const QString& path);  // nothing without a file there

    struct Folder;
    struct File {
        QString path;
        const Folder* folder;
        std::optional<Looks> looks;  // nothing for a file that can change: it is looked at when asked for
        bool isMissing = false;      // nothing is there that could look like another file
    };
    File file(const QString& path, const std::optional<Looks>& looks = {});

    // Returns nothing if it cannot be found out. What was found out about the folders is kept. It may take a
    // hidden entry in each that is there for a moment.
    std::optional<bool> areOne(const File& a, const File& b);

private:
    typedef std::pair<const Folder*, const Folder*> Pair;

    std::optional<bool> areOneFolder(const Folder& a, const Folder& b);

    std::map<QString, Folder> m_folders;  // by their paths
    std::map<Pair, std::optional<bool>> m_areOneFolder;
};

struct FileRoads::Folder {
    typedef std::pair<dev_t, ino_t> Id;

    explicit Folder(const QString& path);

    QString path;
    std::optional<Id> id;
    bool isShared;
    // Its own and those above it. The topmost is left out: a file manager shows servers as folders of one
    // mount.
    QStringList namesInMount;
};
