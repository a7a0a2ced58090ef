#include "libtvk/core/threads.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

#include "libtvk/api/library.h"

namespace {

std::atomic<int> maxThread{std::max(int(std::thread::hardware_concurrency()), 1)};

// Below a few milliseconds of work, starting a thread costs more than it saves.
const int64_t bytesPerPart = 4 << 20;

}  // namespace

void tvkSetOmpMaxThread(int count)
{
    maxThread = std::max(count, 1);
}

int tvkGetOmpMaxThread()
{
    return maxThread;
}

int tvkPartsFor(int64_t bytes)
{
    return int(std::clamp<int64_t>(bytes / bytesPerPart, 1, tvkGetOmpMaxThread()));
}

void tvkInParallel(int parts, const std::function<void(int)>& part)
{
    std::exception_ptr failure;
    std::mutex guard;
    const auto run = [&](int number) {
        try {
            part(number);
        } catch (...) {
            const std::lock_guard<std::mutex> lock(guard);
            failure = std::current_exception();
        }
    };
    std::vector<std::thread> threads;
    int started = 1;  // the first part is the calling thread's
    try {
        threads.reserve(parts);
        for (; started < parts; ++started)
            threads.emplace_back(run, started);
    } catch (const std::exception&) {
        // Without threads or memory left, the calling thread does the rest.
    }
    run(0);
    for (; started < parts; ++started)
        run(started);
    for (std::thread& thread : threads)
        thread.join();
    if (failure)
        std::rethrow_exception(failure);
}

void tvkRowsInParallel(int height, int rowBytes, const std::function<void(int, int)>& rows)
{
    const int64_t all = height;
    const int parts = std::min(tvkPartsFor(all * rowBytes), height);
    tvkInParallel(parts, [&](int part) { rows(int(all * part / parts), int(all * (part + 1) / parts)); });
}
