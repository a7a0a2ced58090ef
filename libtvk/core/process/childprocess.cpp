/*
 * Starts a helper program with its output tied to a pipe and collects that output within a limited
 * waiting time. Without a pipe the constructor leaves m_process empty, and read() then fails for
 * any size above 0. read() calls waitForData() before each system read, and all calls draw on the
 * same m_stepsLeft.
 */
#include "libtvk/core/process/childprocess.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <cerrno>

#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"

namespace {

const int stepMilliseconds = 100;

}  // namespace

ChildProcess::ChildProcess(const char* program, const std::vector<std::string>& arguments, FILE* picture)
    : m_stepsLeft(tvkLongestSeconds * 1000 / stepMilliseconds)
{
    ProcessRequest request;
    request.path = std::string(tvkPluginsGetPathname()) + program;
    request.arguments = arguments;
    request.picture = picture;
    request.memory = 2 * tvkMemoryLimit;
    int ends[2];
    if (pipe2(ends, O_CLOEXEC))
        return;
    m_pipe.number = ends[0];
    // Closes this side's writing end when the constructor returns. If it stayed open, read() would
    // never see the end of the output.
    const Handle output = {request.output = ends[1]};
    m_process.emplace(request);
}

ChildProcess::Handle::~Handle()
{
    if (number >= 0)
        close(number);
}

bool ChildProcess::waitForData(const std::function<bool()>& mustStop)
{
    pollfd entry = {m_pipe.number, POLLIN, 0};
    // A timeout or an interrupted poll() costs a step, and only then is mustStop() asked.
    while (poll(&entry, 1, stepMilliseconds) <= 0)
        if (--m_stepsLeft <= 0 || mustStop())
            return false;
    return true;
}

bool ChildProcess::read(void* data, size_t size, const std::function<bool()>& mustStop)
{
    char* at = static_cast<char*>(data);
    while (size > 0) {
        if (!m_process || !waitForData(mustStop))
            return false;
        const ssize_t count = ::read(m_pipe.number, at, size);
        if (count == 0 || (count < 0 && errno != EINTR))
            return false;
        if (count > 0) {
            at += count;
            size -= size_t(count);
        }
    }
    return true;
}
