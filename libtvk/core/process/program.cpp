#include "libtvk/core/process/program.h"

#include <ftw.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "libtvk/api/library.h"
#include "libtvk/api/result.h"
#include "libtvk/core/bitmap/memory.h"

namespace {

typedef std::chrono::steady_clock Clock;

int removeEntry(const char* path, const struct stat*, int, FTW*)
{
    remove(path);
    return 0;
}

bool isProgram(const std::string& path)
{
    struct stat facts;
    return !stat(path.c_str(), &facts) && S_ISREG(facts.st_mode) && !access(path.c_str(), X_OK);
}

// Empty if not found. Relative PATH entries are skipped: no program may be run from the current folder.
std::string findInPath(const char* name)
{
    const char* const search = getenv("PATH");
    const std::string folders = std::string(search ? search : "") + ":/usr/local/bin:/usr/bin:";
    for (size_t at = 0, end; at < folders.size(); at = end + 1) {
        end = folders.find(':', at);
        const std::string path = folders.substr(at, end - at) + '/' + name;
        if (folders[at] == '/' && isProgram(path))
            return path;
    }
    return {};
}

// A path that is valid from any working folder. It begins with "/", so it cannot be taken for an option.
std::string absolutePath(const char* path)
{
    char folder[PATH_MAX];
    return *path != '/' && getcwd(folder, sizeof folder) ? std::string(folder) + '/' + path : path;
}

// A few lines of PostScript can write any number of files, and delete them while they grow.
bool fillsDisk(const Process& process, const ExchangeFolder& folder)
{
    const int mostFiles = 10000;
    const int64_t mostBytes = 2 * tvkMemoryLimit;  // a page may be followed by the beginning of the next
    const ExchangeFolder::Content content = folder.content();
    return content.files > mostFiles || content.bytes + process.hiddenBytes() > mostBytes;
}

// False when mustStop ended the wait.
bool await(const Process& process, const ExchangeFolder& folder, const std::function<bool()>& mustStop,
           int seconds)
{
    const int stepMilliseconds = 50;
    const Clock::time_point begin = Clock::now();
    while (!process.hasEnded(stepMilliseconds)) {
        if (mustStop())
            return false;
        if ((seconds > 0 && Clock::now() - begin > std::chrono::seconds(seconds)) ||
            fillsDisk(process, folder))
            break;
    }
    return true;
}

}  // namespace

ExchangeFolder::ExchangeFolder()
{
    char name[PATH_MAX];
    tvkGetTemporaryFilenameA(name, sizeof name);
    m_path = absolutePath(name);
    mkdir(name, 0700);
}

ExchangeFolder::~ExchangeFolder()
{
    const int mostOpenFolders = 16, reason = errno;
    nftw(m_path.c_str(), removeEntry, mostOpenFolders, FTW_DEPTH | FTW_PHYS);
    errno = reason;  // a writer may have just failed
}

OwnedStream ExchangeFolder::open(const char* name) const
{
    const std::string path = file(name);
    tvkStreamName streamName;
    tvkStreamNameSet(&streamName, path.c_str());
    return OwnedStream(tvkStreamOpen(&streamName, tvkStreamRead));
}

bool ExchangeFolder::write(const char* name, const void* data, size_t size) const
{
    OwnedStream made = tvkCreateFile(file(name).c_str());
    return made && fwrite(data, 1, size, made->File) == size && tvkStreamClose(made.release()) == tvkOk;
}

ExchangeFolder::Content ExchangeFolder::content() const
{
    Content content;
    std::error_code failure;
    for (std::filesystem::recursive_directory_iterator entry(m_path, failure), end; !failure && entry != end;
         entry.increment(failure)) {
        struct stat facts;
        if (lstat(entry->path().c_str(), &facts))
            continue;
        ++content.files;
        content.bytes += tvkBytesOnDisk(facts);
    }
    return content;
}

Program::Program(const char* name)
{
    const std::string plugins = absolutePath(tvkPluginsGetPathname());
    if (*name == '/')
        m_request.path = isProgram(name) ? name : "";
    else
        m_request.path = isProgram(plugins + name) ? plugins + name : findInPath(name);
    letRead(plugins);
    limitMemory(int64_t(4) << 30);
}

std::string Program::letRead(_tvk_iostream_* picture)
{
    static const char self[] = "/proc/self/";  // would name other files in another process
    m_request.picture = picture->File;
    if (!strncmp(picture->Path, self, strlen(self)))
        return "/proc/self/fd/" + std::to_string(tvkPictureHandle);
    return absolutePath(picture->Path);
}

short Program::run(const std::vector<std::string>& arguments, const ExchangeFolder& folder,
                   const std::function<bool()>& mustStop, int seconds) const
{
    if (!exists())
        return tvkCodecFailed;
    ProcessRequest request = m_request;
    request.arguments.insert(request.arguments.end(), arguments.begin(), arguments.end());
    request.folder = folder.path();
    request.seconds = seconds;
    if (seconds == 0)
        request.memory = 0;
    Process process(request);
    if (!await(process, folder, mustStop, seconds))
        return tvkStopped;
    const int status = process.end();
    return status == 0 ? tvkOk : status > 0 ? tvkCorrupt : tvkCodecFailed;
}
