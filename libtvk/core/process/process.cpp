#include "libtvk/core/process/process.h"

#include <fcntl.h>
#include <poll.h>
#include <sched.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <utility>

#include "libtvk/core/process/confinement.h"
#include "libtvk/core/process/systemcalls.h"

namespace {

const int notStarted = 127;  // the exit status that shells use

std::vector<char*> pointersTo(const std::vector<std::string>& texts)
{
    std::vector<char*> pointers;
    for (const std::string& text : texts)
        pointers.push_back(const_cast<char*>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

std::vector<std::string> environmentFor(const ProcessRequest& request)
{
    std::vector<std::string> own = request.variables;
    own.push_back("TMPDIR=" + request.folder);
    std::vector<std::string> all = own;
    for (char** entry = environ; *entry; ++entry) {
        const auto replacesIt = [entry](const std::string& variable) {
            return !strncmp(*entry, variable.c_str(), variable.find('=') + 1);
        };
        if (std::none_of(own.begin(), own.end(), replacesIt))
            all.push_back(*entry);
    }
    return all;
}

void allowRequest(const ProcessRequest& request, const Confinement& confinement)
{
    // A program of the user's own has its libraries beside its folder.
    const std::string home = request.path.substr(0, request.path.rfind('/') + 1);
    for (const std::string& path : {request.path, home + "../lib", home + "../share/ghostscript"})
        confinement.allowReading(path);
    for (const std::string& path : request.readable)
        confinement.allowReading(path);
    if (request.picture)
        confinement.allowReading(fileno(request.picture));
    confinement.allowWriting(request.folder);
}

// Everything that the child process needs. Until exec it shares this process's memory, so it may only make
// system calls.
struct Launch {
    const ProcessRequest& request;
    const Confinement& confinement;
    char* const* arguments;
    char* const* environment;
    int picture;
    sigset_t signals;
};

void limit(decltype(RLIMIT_CORE) what, rlim_t most)
{
    const rlimit both = {most, most};
    setrlimit(what, &both);  // a lower limit stays
}

// Resource limits, so that a malicious picture can fill neither the disk nor the memory.
void restrain(const ProcessRequest& request)
{
    limit(RLIMIT_CORE, 0);
    limit(RLIMIT_FSIZE, rlim_t(4) << 30);
    if (request.seconds > 0)
        limit(RLIMIT_CPU, rlim_t(request.seconds));
    if (request.memory > 0)
        limit(RLIMIT_DATA, rlim_t(request.memory));
}

bool handOverFiles(const Launch& launch)
{
    const int nothing = open("/dev/null", O_RDWR), output = launch.request.output;
    int files[tvkPictureHandle + 1] = {nothing, output < 0 ? nothing : output, nothing, launch.picture};
    const int count = tvkPictureHandle + (launch.picture >= 0);
    // Duplicated first: one descriptor may have another one's target number.
    for (int i = 0; i < count; ++i)
        files[i] = fcntl(files[i], F_DUPFD, count);
    for (int i = 0; i < count; ++i)
        if (dup2(files[i], i) < 0)
            return false;
    closefrom(count);
    return true;
}

int becomeProgram(void* data)
{
    const Launch& launch = *static_cast<const Launch*>(data);
    const ProcessRequest& request = launch.request;
    setpgid(0, 0);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (launch.confinement.enter() && handOverFiles(launch) &&
        (request.folder.empty() || !chdir(request.folder.c_str()))) {
        restrain(request);
        sigprocmask(SIG_SETMASK, &launch.signals, nullptr);
        if (tvkRefuseSystemCalls())
            execve(request.path.c_str(), launch.arguments, launch.environment);
    }
    _exit(notStarted);
}

// posix_spawn can neither confine nor limit a program, and fork is slow while large pictures are in memory.
// Where the system permits it, the program is the first process of a namespace: when it ends, for whatever
// reason, the kernel ends all that it has started. Otherwise all of that is in its group, which it cannot
// leave, but somebody must end it.
pid_t start(Launch launch, bool* isApart)
{
    const int likeVfork = CLONE_VM | CLONE_VFORK | SIGCHLD, apart = CLONE_NEWPID | CLONE_NEWIPC;
    std::vector<char> stack(64 << 10);
    for (const int namespaces : {apart, apart | CLONE_NEWUSER, 0}) {
        const pid_t number =
            clone(becomeProgram, stack.data() + stack.size(), likeVfork | namespaces, &launch);
        *isApart = namespaces;
        errno = 0;  // a refused namespace reads as a full disk
        if (number > 0)
            return number;
    }
    return 0;
}

// Ends the group when this program dies, which closes the other end of the guard's input.
pid_t startGuard(pid_t group, int input)
{
    const std::string number = std::to_string(group);
    const std::vector<std::string> words = {"sh", "-c", "read -r end; kill -s KILL -- -$0", number};
    const std::vector<char*> arguments = pointersTo(words);  // before anything that only C frees
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    posix_spawn_file_actions_addclosefrom_np(&files, STDOUT_FILENO);
    posix_spawnattr_t apart;
    posix_spawnattr_init(&apart);
    posix_spawnattr_setflags(&apart, POSIX_SPAWN_SETPGROUP);
    pid_t guard = 0;
    if (posix_spawn(&guard, "/bin/sh", &files, &apart, arguments.data(), environ))
        guard = 0;
    posix_spawnattr_destroy(&apart);
    posix_spawn_file_actions_destroy(&files);
    return guard;
}

void reap(pid_t number, int* status)
{
    while (waitpid(number, status, 0) < 0 && errno == EINTR) {
    }
}

}  // namespace

Process::Process(const ProcessRequest& request)
{
    std::vector<std::string> words = request.arguments;
    words.insert(words.begin(), request.path);
    const std::vector<std::string> variables = environmentFor(request);
    const std::vector<char*> arguments = pointersTo(words), environment = pointersTo(variables);
    const Confinement confinement;
    allowRequest(request, confinement);

    const int picture = request.picture ? fileno(request.picture) : -1;
    Launch launch = {request, confinement, arguments.data(), environment.data(), picture, {}};
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &launch.signals);
    bool isApart;
    const pid_t number = start(launch, &isApart);
    pthread_sigmask(SIG_SETMASK, &launch.signals, nullptr);
    if (number == 0)
        return;
    m_number = number;
    m_watch = int(syscall(SYS_pidfd_open, number, 0));
    int ends[2];
    if (isApart || pipe2(ends, O_CLOEXEC))
        return;
    m_guard = startGuard(number, ends[0]);
    m_life = ends[1];
    close(ends[0]);
}

bool Process::hasEnded(int milliseconds) const
{
    if (m_number == 0)
        return true;
    pollfd entry = {m_watch, POLLIN, 0};  // without a watch this only waits
    poll(&entry, 1, milliseconds);
    siginfo_t facts = {};
    return waitid(P_PID, id_t(m_number), &facts, WEXITED | WNOHANG | WNOWAIT) || facts.si_pid == m_number;
}

int64_t Process::hiddenBytes() const
{
    int64_t bytes = 0;
    std::error_code failure;
    const std::string files = "/proc/" + std::to_string(m_number) + "/fd";
    for (std::filesystem::directory_iterator file(files, failure), end; !failure && file != end;
         file.increment(failure)) {
        struct stat facts;
        if (!stat(file->path().c_str(), &facts) && S_ISREG(facts.st_mode) && facts.st_nlink == 0)
            bytes += tvkBytesOnDisk(facts);
    }
    return bytes;
}

int Process::end()
{
    const pid_t number = std::exchange(m_number, 0);
    if (number == 0)
        return -1;
    // Before the number of the group is free for others.
    if (m_guard > 0 && !kill(m_guard, SIGKILL))
        reap(m_guard, nullptr);
    for (const int file : {m_watch, m_life})
        if (file >= 0)
            close(file);
    kill(-number, SIGKILL);
    kill(number, SIGKILL);  // it may have left its group
    int status = -1;
    reap(number, &status);
    return WIFEXITED(status) && WEXITSTATUS(status) != notStarted ? WEXITSTATUS(status) : -1;
}
