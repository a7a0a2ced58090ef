#include "program.h"

#include <fcntl.h>
#include <ftw.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <thread>

#include "../tvk.h"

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

// Empty when there is none. Relative entries lead to the folder that the user happens to be in: programs from
// there must not run.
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

std::vector<char*> pointersTo(std::vector<std::string>& texts)
{
    std::vector<char*> pointers;
    for (std::string& text : texts)
        pointers.push_back(&text[0]);
    pointers.push_back(nullptr);
    return pointers;
}

std::vector<std::string> environmentIn(const ExchangeFolder& folder)
{
    static const char temporary[] = "TMPDIR=";
    std::vector<std::string> all = {temporary + folder.path()};
    for (char** entry = environ; *entry; ++entry)
        if (strncmp(*entry, temporary, strlen(temporary)) != 0)
            all.push_back(*entry);
    return all;
}

// Its process number, or 0. The program leads a group of its own, and has none of this process's files.
pid_t start(const std::string& path, std::vector<std::string> arguments, const ExchangeFolder& folder)
{
    arguments.insert(arguments.begin(), path);
    std::vector<std::string> environment = environmentIn(folder);
    const std::vector<char*> argumentList = pointersTo(arguments);
    const std::vector<char*> environmentList = pointersTo(environment);

    posix_spawn_file_actions_t files;
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_init(&files);
    posix_spawnattr_init(&attributes);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDWR, 0);
    posix_spawn_file_actions_adddup2(&files, STDIN_FILENO, STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&files, STDIN_FILENO, STDERR_FILENO);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    posix_spawn_file_actions_addchdir_np(&files, folder.path().c_str());
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);
    pid_t process = 0;
    const int failure =
        posix_spawn(&process, path.c_str(), &files, &attributes, argumentList.data(), environmentList.data());
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&attributes);
    return failure ? 0 : process;
}

// A picture made to do harm fills neither the disk nor the memory, and does not keep a processor busy when
// this process has ended before the program.
void restrain(pid_t process, int seconds)
{
    const rlim_t most = rlim_t(4) << 30, time = rlim_t(seconds);
    const rlimit size = {most, most}, processor = {time, time};
    prlimit(process, RLIMIT_FSIZE, &size, nullptr);
    if (seconds == 0)
        return;
    prlimit(process, RLIMIT_AS, &size, nullptr);
    prlimit(process, RLIMIT_CPU, &processor, nullptr);
}

bool hasEnded(pid_t process)
{
    siginfo_t facts = {};
    return waitid(P_PID, id_t(process), &facts, WEXITED | WNOHANG | WNOWAIT) || facts.si_pid == process;
}

// False when mustStop ended the wait.
bool await(pid_t process, const std::function<bool()>& mustStop, int seconds)
{
    const auto step = std::chrono::milliseconds(2), betweenQuestions = std::chrono::milliseconds(100);
    const Clock::time_point begin = Clock::now();
    Clock::time_point asked = begin;
    while (!hasEnded(process)) {
        std::this_thread::sleep_for(step);
        const Clock::time_point now = Clock::now();
        if (seconds > 0 && now - begin > std::chrono::seconds(seconds))
            break;
        if (now - asked < betweenQuestions)
            continue;
        asked = now;
        if (mustStop())
            return false;
    }
    return true;
}

}  // namespace

ExchangeFolder::ExchangeFolder()
{
    char name[PATH_MAX];
    tvkGetTemporaryFilenameA(name, sizeof name);
    path_ = name;
    mkdir(name, 0700);
}

ExchangeFolder::~ExchangeFolder()
{
    const int mostOpenFolders = 16;
    nftw(path_.c_str(), removeEntry, mostOpenFolders, FTW_DEPTH | FTW_PHYS);
}

OwnedStream ExchangeFolder::open(const char* name) const
{
    const std::string path = file(name);
    tvkStreamName streamName;
    tvkStreamNameSet(&streamName, path.c_str());
    return OwnedStream(tvkStreamOpen(&streamName, tvkStreamRead));
}

Program::Program(const char* name)
{
    const std::string plugin = std::string(tvkPluginsGetPathname()) + name;
    path_ = isProgram(plugin) ? plugin : findInPath(name);
}

short Program::run(const std::vector<std::string>& arguments, const ExchangeFolder& folder,
                   const std::function<bool()>& mustStop, int seconds) const
{
    const pid_t process = exists() ? start(path_, arguments, folder) : 0;
    if (!process)
        return tvkCodecFailed;
    restrain(process, seconds);
    const bool stopped = !await(process, mustStop, seconds);
    kill(-process, SIGKILL);  // also what it has started itself, or left running
    int status = 0;
    waitpid(process, &status, 0);
    return stopped ? tvkStopped : status == 0 ? tvkOk : tvkCodecFailed;
}

std::string tvkAbsolutePath(const char* path)
{
    static const char self[] = "/proc/self/";
    if (!strncmp(path, self, strlen(self)))
        return "/proc/" + std::to_string(getpid()) + '/' + (path + strlen(self));
    if (*path == '/')
        return path;
    char folder[PATH_MAX];
    return getcwd(folder, sizeof folder) ? std::string(folder) + '/' + path : std::string(path);
}
