// Temporary names.
#include "libtvk/core/io/files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <mutex>
#include <random>

#include "libtvk/core/io/stream.h"

namespace {

std::mutex guard;
std::string folder;  // of this process, empty until the first name is asked for
unsigned lastNumber = 0;

std::string makeFolder()
{
    const char* const base = getenv("TMPDIR");
    return tvkMakeNewFolder(std::string(base && *base ? base : "/tmp") + "/ravinex-");
}

}  // namespace

std::string tvkMakeNewFolder(const std::string& start)
{
    const int mostNames = 10, length = 8;
    const char letters[] = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::random_device random;
    std::uniform_int_distribution<size_t> letter(0, sizeof letters - 2);
    for (int i = 0; i < mostNames; ++i) {
        std::string path = start;
        for (int j = 0; j < length; ++j)
            path += letters[letter(random)];
        if (!mkdir(path.c_str(), S_IRWXU))
            return path;
        if (errno != EEXIST)
            break;
    }
    return {};
}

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
