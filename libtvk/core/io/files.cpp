// Temporary names and folders.
#include "libtvk/core/io/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <random>
#include <set>

#include "libtvk/core/asciitext.h"
#include "libtvk/core/io/stream.h"

namespace {

namespace fs = std::filesystem;

std::mutex guard;
std::string folder;  // of this process, empty until the first name is asked for
int folderLock = -1;
unsigned lastNumber = 0;

// Needs guard to be held. It also runs when the earlier folder has vanished or is no longer
// writable, hence the old descriptor to close.
void makeFolder()
{
    if (folderLock >= 0)
        close(folderLock);
    const std::string place = tvkTemporaryPlace();
    tvkRemoveAbandoned(place);
    folder = tvkMakeNewFolder(place + '/' + tvkPrivatePrefix);
    folderLock = tvkLockFolder(folder);
}

}  // namespace

std::string tvkMakeNewFolder(const std::string& start)
{
    const int mostNames = 10, length = 8;
    const char letters[] = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::random_device random;
    // The array has 36 characters and a final zero, 37 in all, so the last valid index is 35.
    std::uniform_int_distribution<size_t> letter(0, sizeof letters - 2);
    for (int i = 0; i < mostNames; ++i) {
        std::string path = start;
        for (int j = 0; j < length; ++j)
            path += letters[letter(random)];
        // mkdir fails on a name that exists, so success proves that the folder is new.
        if (!mkdir(path.c_str(), S_IRWXU))
            return path;
        if (errno != EEXIST)
            break;
    }
    return {};
}

int tvkLockFolder(const std::string& folder)
{
    const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    // The lock lasts as long as the open descriptor, so it also ends when the process is killed.
    // If the folder can't be opened, this fails too and -1 is returned.
    flock(file, LOCK_EX | LOCK_NB);
    return file;
}

bool tvkIsAbandoned(const std::string& folder)
{
    const time_t hour = 3600;
    const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    struct stat facts;
    const bool isOwn = file >= 0 && !fstat(file, &facts) && facts.st_uid == geteuid();
    // A folder's modification time changes when entries are added or removed, so the hour counts
    // from the last of these. The lock is tried last and can be had only if no process holds it;
    // closing the file gives it back.
    const bool result = isOwn && facts.st_mtime < time(nullptr) - hour && !flock(file, LOCK_EX | LOCK_NB);
    if (file >= 0)
        close(file);
    return result;
}

void tvkRemoveAbandoned(const std::string& parent)
{
    static std::mutex access;
    static std::set<fs::path> known;  // once is enough for large folders
    const std::lock_guard<std::mutex> lock(access);
    std::error_code none;
    // The canonical path makes two spellings of one folder count as the same.
    if (!known.insert(fs::canonical(parent, none)).second)
        return;
    // With the error code a folder that can't be read ends the loop instead of throwing.
    for (fs::directory_iterator entry(parent, none), end; entry != end; entry.increment(none)) {
        const fs::path& path = entry->path();
        if (beginsWith(path.filename().native(), tvkPrivatePrefix) && tvkIsAbandoned(path))
            fs::remove_all(path, none);
    }
}

std::string tvkTemporaryPlace()
{
    const char* const chosen = getenv("TMPDIR");
    if (chosen && *chosen)
        return chosen;
    const char disk[] = "/var/tmp";
    // access returns 0 on success, so /tmp is the choice when /var/tmp can't be used.
    return access(disk, W_OK | X_OK) ? "/tmp" : disk;
}

void tvkGetTemporaryFilenameA(char* name, int size)
{
    const std::lock_guard<std::mutex> lock(guard);
    if (folder.empty() || access(folder.c_str(), W_OK))
        makeFolder();
    // Without a folder the path is invalid, so the caller's attempt to create the file fails.
    snprintf(name, size_t(size), "%s/%u", folder.empty() ? "/nonexistent" : folder.c_str(), ++lastNumber);
}

void tvkRemoveTemporaryFolder()
{
    const std::lock_guard<std::mutex> lock(guard);
    // Fails while files are left, and also when no folder was made. Name and lock are then kept,
    // so the folder stays in use and doesn't look abandoned to other processes.
    if (rmdir(folder.c_str()))
        return;
    folder.clear();
    close(folderLock);
    folderLock = -1;
}
