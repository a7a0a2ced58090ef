/*
 * Runs disk work on threads that are kept in one list. Each thread sets isDone as its last step,
 * and the next start or wait joins it and drops its entry. The list has no lock, so all these
 * functions must be called from the same thread.
 */
#include "app/core/diskthreads.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <list>
#include <thread>

namespace {

struct DiskThread {
    explicit DiskThread(DiskWork kind) : kind(kind) {}

    const DiskWork kind;
    std::thread thread;
    std::atomic<bool> isDone{false};
};

// Never destroyed: a thread may outlast the program.
std::list<DiskThread>& threads()
{
    static auto& all = *new std::list<DiskThread>;
    return all;
}

void forgetThoseDone()
{
    threads().remove_if([](DiskThread& entry) {
        // Only a thread whose work has returned is joined, so a hanging disk does not block this.
        if (entry.isDone)
            entry.thread.join();
        return !entry.thread.joinable();
    });
}

}  // namespace

void startDiskThread(std::function<void()> work, DiskWork kind)
{
    forgetThoseDone();
    // The thread keeps a reference to its entry, which stays valid because list elements do not
    // move.
    DiskThread& entry = threads().emplace_back(kind);
    entry.thread = std::thread([&entry, work = std::move(work)] {
        work();
        entry.isDone = true;
    });
}

bool waitForDiskThreads(std::chrono::milliseconds patience)
{
    const auto end = std::chrono::steady_clock::now() + patience;
    for (forgetThoseDone(); !threads().empty() && std::chrono::steady_clock::now() < end; forgetThoseDone())
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    return threads().empty();
}

bool endDiskThreads()
{
    const std::chrono::milliseconds moment(300), patience(3000);
    if (waitForDiskThreads(moment))
        return true;
    // A running change earns up to 3 seconds more, while reads alone do not.
    const bool isChanging = std::any_of(threads().begin(), threads().end(), [](const DiskThread& entry) {
        return entry.kind == DiskWork::Changes;
    });
    return isChanging && waitForDiskThreads(patience);
}

DiskThreadGuard::~DiskThreadGuard()
{
    if (waitForDiskThreads({}))
        return;
    // _Exit() need not flush the stdio buffers.
    fflush(nullptr);
    std::_Exit(EXIT_SUCCESS);
}
