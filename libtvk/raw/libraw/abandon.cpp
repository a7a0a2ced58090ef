#include "libtvk/raw/libraw/abandon.h"

#include <future>
#include <list>
#include <utility>

#include "libtvk/core/module.h"

namespace {

// Keeps abandoned work until it finishes. The program waits for it at exit.
void abandon(std::future<void> work)
{
    static std::mutex guard;
    static std::list<std::future<void>> running;
    const std::lock_guard<std::mutex> lock(guard);
    running.remove_if([](const std::future<void>& other) {
        return other.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    running.push_back(std::move(work));
}

}  // namespace

bool runUnlessStopped(_ld_fileio* context, std::function<void()> work)
{
    // The work's captures are released when it ends, not with its future. If no thread can be started, it
    // runs in get().
    std::future<void> done =
        std::async(std::launch::async | std::launch::deferred,
                   [work = std::move(work)]() mutable { std::exchange(work, nullptr)(); });
    while (done.wait_for(std::chrono::milliseconds(20)) == std::future_status::timeout) {
        if (tvkCheck(context)) {
            abandon(std::move(done));
            return false;
        }
    }
    done.get();
    return true;
}
