// Temporary names, deleting and moving of files.
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <mutex>
#include <string>

#include "files.h"
#include "stream.h"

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

bool copyFile(const char* from, FILE* target)
{
    FILE* const source = fopen(from, "rbe");
    if (!source)
        return false;
    char block[1 << 16];
    size_t size;
    bool good = true;
    while (good && (size = fread(block, 1, sizeof block, source)) > 0)
        good = fwrite(block, 1, size, target) == size;
    good = good && !ferror(source);
    fclose(source);
    return good;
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
    if (!folder.empty())
        rmdir(folder.c_str());
    folder.clear();
}

void tvkFileDeleteA(const char* path)
{
    unlink(path);
}

int tvkFileRename(const char* from, const char* to)
{
    if (!rename(from, to))
        return 0;
    if (errno != EXDEV)
        return -1;
    // Another file system: the copy grows beside the target, which stays whole until the copy is complete.
    std::string part = std::string(to) + ".XXXXXX";
    const int handle = mkstemp(&part[0]);
    if (handle < 0)
        return -1;
    struct stat facts;
    if (!stat(from, &facts))
        fchmod(handle, facts.st_mode & 0777);
    FILE* const target = fdopen(handle, "wb");
    bool good = copyFile(from, target);
    good &= !fclose(target);
    if (!good || rename(part.c_str(), to)) {
        unlink(part.c_str());
        return -1;
    }
    unlink(from);
    return 0;
}
