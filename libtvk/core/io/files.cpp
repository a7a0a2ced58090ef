// Temporary names, deleting and moving of files.
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <string>

#include "libtvk/core/io/files.h"
#include "libtvk/core/io/stream.h"

namespace {

std::mutex guard;
std::string folder;  // of this process, empty until the first name is asked for
unsigned lastNumber = 0;

std::string makeFolder()
{
    const char* const base = getenv("TMPDIR");
    std::string name = std::string(base && *base ? base : "/tmp") + "/ravinex-XXXXXX";
    return mkdtemp(&name[0]) ? name : std::string();
}

// Closes the target.
bool copyFile(const char* from, int target)
{
    FILE* const source = fopen(from, "rbe");
    char block[1 << 16];
    size_t size = 0;
    bool good = source;
    while (good && (size = fread(block, 1, sizeof block, source)) > 0)
        good = write(target, block, size) == ssize_t(size);
    good = good && !ferror(source);
    if (source)
        fclose(source);
    return !close(target) && good;
}

}  // namespace

void tvkGetTemporaryFilenameA(char* name, int size)
{
    const std::lock_guard<std::mutex> lock(guard);
    if (folder.empty() || access(folder.c_str(), W_OK))
        folder = makeFolder();
    // Without a folder the name leads nowhere, and the caller's attempt to create the file fails.
    snprintf(name, size_t(size), "%s/%u", folder.empty() ? "/nonexistent" : folder.c_str(), ++lastNumber);
}

void tvkRemoveTemporaryFolder()
{
    const std::lock_guard<std::mutex> lock(guard);
    if (!rmdir(folder.c_str()))
        folder.clear();
}

void tvkFileDeleteA(const char* path)
{
    unlink(path);
}

// A replaced file hands on its rights, and a link to it stays a link.
int tvkFileRename(const char* from, const char* to)
{
    const std::unique_ptr<char, decltype(&free)> linked(realpath(to, nullptr), free);
    const std::string target = linked ? linked.get() : to;
    struct stat facts;
    const bool known = !stat(linked ? target.c_str() : from, &facts);
    if (linked && known)
        chmod(from, facts.st_mode & 0777);
    if (!rename(from, target.c_str()))
        return 0;
    if (errno != EXDEV)
        return -1;
    // Another file system: the copy grows beside the target, which stays whole until the copy is complete.
    std::string part = target + ".XXXXXX";
    const int handle = mkstemp(&part[0]);
    if (handle < 0)
        return -1;
    if (known)
        fchmod(handle, facts.st_mode & 0777);
    if (!copyFile(from, handle) || rename(part.c_str(), target.c_str())) {
        unlink(part.c_str());
        return -1;
    }
    unlink(from);
    return 0;
}
