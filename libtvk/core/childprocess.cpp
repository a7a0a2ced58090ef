#include "childprocess.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

#include "../tvk.h"

namespace {

const int stepMilliseconds = 100, longestSeconds = 300;

// 0 when it cannot be started.
pid_t start(const std::string& path, const std::vector<std::string>& arguments, int input, int output)
{
    std::vector<char*> list = {const_cast<char*>(path.c_str())};
    for (const std::string& argument : arguments)
        list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    pid_t process;
    const bool started = !posix_spawn(&process, path.c_str(), &files, nullptr, list.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    return started ? process : 0;
}

}  // namespace

ChildProcess::ChildProcess(const char* program, const std::vector<std::string>& arguments, FILE* input)
    : stepsLeft_(longestSeconds * 1000 / stepMilliseconds)
{
    const std::string path = std::string(tvkPluginsGetPathname()) + program;
    int ends[2];
    if (pipe2(ends, O_CLOEXEC))
        return;
    pipe_ = ends[0];
    process_ = start(path, arguments, fileno(input), ends[1]);
    close(ends[1]);
}

ChildProcess::~ChildProcess()
{
    if (pipe_ >= 0)
        close(pipe_);
    if (process_ == 0)
        return;
    kill(process_, SIGKILL);
    while (waitpid(process_, nullptr, 0) < 0 && errno == EINTR) {
    }
}

bool ChildProcess::waitForData(const std::function<bool()>& mustStop)
{
    pollfd entry = {pipe_, POLLIN, 0};
    while (poll(&entry, 1, stepMilliseconds) <= 0)
        if (--stepsLeft_ <= 0 || mustStop())
            return false;
    return true;
}

bool ChildProcess::read(void* data, size_t size, const std::function<bool()>& mustStop)
{
    char* at = static_cast<char*>(data);
    while (size > 0) {
        if (pipe_ < 0 || !waitForData(mustStop))
            return false;
        const ssize_t count = ::read(pipe_, at, size);
        if (count == 0 || (count < 0 && errno != EINTR))
            return false;
        if (count > 0) {
            at += count;
            size -= size_t(count);
        }
    }
    return true;
}
