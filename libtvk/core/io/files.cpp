// Temporary names.
#include <unistd.h>

#include <cstdlib>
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

}  // namespace

void tvkGetTemporaryFilenameA(char* name, int size)
{
    const std::lock_guard<std::mutex> lock(guard);
    if (folder.empty() || access(folder.c_str(), W_OK))
        folder = makeFolder();
    // Without a folder the path is invalid, so the caller's attempt to create the file fails.
    snprintf(name, size_t(size), "%s/%u", folder.empty() ? "/nonexistent" : folder.c_str(), ++lastNumber);
}

void tvkRemoveTemporaryFolder()
{
    const std::lock_guard<std::mutex> lock(guard);
    if (!rmdir(folder.c_str()))
        folder.clear();
}
