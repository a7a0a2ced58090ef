// After the freedesktop.org trash specification. QFile::moveToTrash() is not used: it moves the file before
// it records where it came from, does not encode that path, and never returns if the record cannot be
// written.
#include "app/platform/trash.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <QStandardPaths>
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <vector>

#include "libtvk/core/io/heldpath.h"
#include "libtvk/core/io/safefile.h"

namespace {

namespace fs = std::filesystem;

const char recordEnd[] = ".trashinfo";

struct Trash {
    fs::path file(const std::string& name) const { return folder / "files" / name; }
    fs::path record(const std::string& name) const { return folder / "info" / (name + recordEnd); }

    fs::path folder;
    fs::path top;  // the recorded paths are relative to it; empty for absolute ones
};

fs::path mountPoint(fs::path folder)
{
    struct statx facts = {};
    while (folder != "/" &&
           (statx(AT_FDCWD, folder.c_str(), 0, 0, &facts) || !(facts.stx_attributes & STATX_ATTR_MOUNT_ROOT)))
        folder = folder.parent_path();
    return folder;
}

// Creates it for the user alone, unless it exists.
bool makeFolder(const fs::path& folder)
{
    return !mkdir(folder.c_str(), S_IRWXU) || errno == EEXIST;
}

// Another user's folder would give the file away. On disks that know no users, all belongs to the same one.
bool makeOwnFolder(const fs::path& folder, uid_t fileOwner)
{
    struct stat facts;
    return makeFolder(folder) && !lstat(folder.c_str(), &facts) && S_ISDIR(facts.st_mode) &&
           (facts.st_uid == getuid() || facts.st_uid == fileOwner);
}

bool isSharedTrash(const fs::path& folder)
{
    struct stat facts;
    return !lstat(folder.c_str(), &facts) && S_ISDIR(facts.st_mode) && facts.st_mode & S_ISVTX;
}

// The trashes that a file may be moved to without copying it, best first.
std::vector<Trash> trashesFor(const fs::path& file, uid_t fileOwner)
{
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    const fs::path home = fs::path(QFile::encodeName(data).toStdString()) / "Trash";
    if (!QDir().mkpath(data) || !makeFolder(home))
        return {};
    std::error_code failure;
    const fs::path realHome = fs::canonical(home, failure);
    if (failure)  // a link to a disk that is not there
        return {};
    const fs::path top = mountPoint(file.parent_path());
    if (mountPoint(realHome) == top)
        return {{home, {}}};

    const std::string user = std::to_string(getuid());
    std::vector<Trash> trashes;
    if (isSharedTrash(top / ".Trash") && makeOwnFolder(top / ".Trash" / user, fileOwner))
        trashes.push_back({top / ".Trash" / user, top});
    if (makeOwnFolder(top / (".Trash-" + user), fileOwner))
        trashes.push_back({top / (".Trash-" + user), top});
    return trashes;
}

// The name with the mark before its extension, cut between two characters to fit this many bytes.
std::string markedName(const fs::path& name, const std::string& mark, int mostBytes)
{
    const int longestExtension = 20;
    const bool hasExtension = name.extension().native().size() <= longestExtension;
    const std::string end = mark + (hasExtension ? name.extension().native() : std::string());
    std::string start = hasExtension ? name.stem() : name;
    const size_t room = size_t(mostBytes) - end.size();
    if (start.size() > room) {
        size_t size = room;
        while (size && (start[size] & 0xc0) == 0x80)
            --size;
        start.resize(size);
    }
    return start + end;
}

bool flushToDisk(const fs::path& path)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const bool isDone = file >= 0 && !fsync(file);
    if (file >= 0)
        close(file);
    return isDone;
}

// Creates an empty record, which reserves the name against other programs. Returns an empty name on failure.
std::string reserveName(const Trash& trash, const fs::path& wanted)
{
    const int longestName = 255, shortestName = 60, mostAttempts = 100;
    int mostBytes = longestName - int(strlen(recordEnd));
    std::string mark;
    for (int i = 0; i < mostAttempts && mostBytes >= shortestName; ++i) {
        const std::string name = markedName(wanted, mark, mostBytes);
        const fs::path record = trash.record(name);
        const int file = open(record.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (file < 0 && errno == ENAMETOOLONG) {  // encrypted folders take fewer bytes
            mostBytes -= mostBytes / 4;
            continue;
        }
        if (file < 0 && errno != EEXIST)
            return {};
        if (file >= 0) {
            close(file);
            struct stat other;
            if (lstat(trash.file(name).c_str(), &other))
                return name;
            unlink(record.c_str());  // the name belongs to a file whose record was lost
        }
        mark = '.' + QByteArray::number(QRandomGenerator::global()->generate(), 36).toStdString();
    }
    return {};
}

bool writeRecord(const fs::path& record, const fs::path& origin)
{
    const QByteArray path = QByteArray(origin.c_str()).toPercentEncoding("/");
    const QString time = QDateTime::currentDateTime().toString(Qt::ISODate);
    std::ofstream file(record);
    file << "[Trash Info]\nPath=" << path.constData() << "\nDeletionDate=" << time.toStdString() << '\n';
    file.close();
    return file && flushToDisk(record);
}

bool moveInto(const Trash& trash, const fs::path& file, const HeldPath& held)
{
    if (!makeFolder(trash.folder / "files") || !makeFolder(trash.folder / "info"))
        return false;
    const std::string name = reserveName(trash, file.filename());
    if (name.empty())
        return false;
    // In this order, no power cut leaves a file without its record.
    const fs::path origin = trash.top.empty() ? file : file.lexically_relative(trash.top);
    if (writeRecord(trash.record(name), origin) &&
        !renameat(held.folder(), held.name().c_str(), AT_FDCWD, trash.file(name).c_str())) {
        flushToDisk(trash.folder / "files");
        settleMoves(trash.folder / "files");
        return true;
    }
    unlink(trash.record(name).c_str());
    return false;
}

}  // namespace

bool RemoveFileOrRecycle(const QString& path, bool toRecycleBin, QWidget*, const std::function<bool()>& mayGo)
{
    std::error_code failure;
    const fs::path file = fs::absolute(QFile::encodeName(path).toStdString(), failure);
    const HeldPath held(file, HeldPath::FollowNone);
    if (!toRecycleBin)
        return (!mayGo || mayGo()) && !unlinkat(held.folder(), held.name().c_str(), 0);
    struct stat facts;
    if (fstatat(held.folder(), held.name().c_str(), &facts, AT_SYMLINK_NOFOLLOW))
        return false;
    const std::vector<Trash> trashes = trashesFor(file, facts.st_uid);
    return std::any_of(trashes.begin(), trashes.end(),
                       [&](const Trash& trash) { return moveInto(trash, file, held); });
}
