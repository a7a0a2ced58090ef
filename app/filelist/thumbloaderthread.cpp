/*
 * Reads files on a few worker threads fed from one queue. add() queues requests and starts
 * workers; a worker takes a request, loads the file without holding the lock and stores the
 * result, which takeResults() fetches after hasResults(). The queue, the tickets and the results
 * change only under one mutex, so takeBack() sees a consistent state. Idle workers end by
 * themselves, and end() stops them for good.
 */
#include "thumbloaderthread.h"

#include <algorithm>
#include <chrono>

namespace {

// The interface and other programs need processors too, and disks do not get faster with more readers.
size_t workerCount()
{
    // hardware_concurrency() may answer 0 if it does not know, which becomes 1 here; 6 gives 3,
    // and 16 gives 4.
    return size_t(std::clamp(int(std::thread::hardware_concurrency()) / 2, 1, 4));
}

// Threads keep the memory of their last pictures.
const std::chrono::seconds longestIdle(2);

}  // namespace

// The vector gets its final size here, because running threads hold references to their Worker and
// a Worker cannot be moved.
ThumbLoaderThread::ThumbLoaderThread(QObject* parent) : QObject(parent), m_workers(workerCount()) {}

void ThumbLoaderThread::end()
{
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_isEnding = true;
        for (Worker& worker : m_workers)
            worker.isStopped = true;
    }
    m_changed.notify_all();
    // Joins without the lock, because the workers need it to finish. A second call, as from the
    // destructor, finds nothing left to join.
    for (Worker& worker : m_workers)
        if (worker.thread.joinable())
            worker.thread.join();
}

void ThumbLoaderThread::add(const std::vector<Request>& requests,
                            const std::shared_ptr<const LoadOptions>& options)
{
    std::unique_lock<std::mutex> lock(m_mutex);
    if (m_isEnding)
        return;
    m_requests.insert(m_requests.end(), requests.begin(), requests.end());
    m_options = options;
    for (size_t i = 0; i < std::min(m_workers.size(), m_requests.size()); ++i) {
        Worker& worker = m_workers[i];
        if (worker.isRunning)
            continue;
        // Assigning to a std::thread that is still joinable would end the program. The join cannot
        // deadlock: isRunning is cleared under the lock, after the worker's last use of shared
        // data.
        if (worker.thread.joinable())
            worker.thread.join();  // it has ended already
        worker.isRunning = true;
        worker.thread = std::thread([this, &worker] { run(worker); });
    }
    m_changed.notify_all();
}

QVector<unsigned> ThumbLoaderThread::takeBack()
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    m_requests.clear();
    QVector<unsigned> begun;
    for (const Worker& worker : m_workers)
        if (worker.ticket)
            begun.append(worker.ticket);
    return begun;
}

void ThumbLoaderThread::stop(unsigned ticket)
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    for (Worker& worker : m_workers)
        if (worker.ticket == ticket)
            worker.isStopped = true;
}

std::vector<ThumbLoaderThread::Result> ThumbLoaderThread::takeResults()
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    // Lets finish() announce the next results.
    m_isAnnounced = false;
    return std::exchange(m_results, {});
}

void ThumbLoaderThread::run(Worker& worker)
{
    std::unique_lock<std::mutex> lock(m_mutex);
    const auto hasNews = [this] { return m_isEnding || !m_requests.empty(); };
    // wait_for() gives false when the idle time passes without news, which ends the thread.
    // isStopped is cleared below under the same lock that checked m_isEnding, so a stop from end()
    // is not lost.
    while (m_changed.wait_for(lock, longestIdle, hasNews) && !m_isEnding) {
        const Request request = m_requests.front();
        m_requests.pop_front();
        // add() may replace m_options during the load, so the worker keeps its own reference.
        const std::shared_ptr<const LoadOptions> options = m_options;
        worker.ticket = request.ticket;
        worker.isStopped = false;
        lock.unlock();
        LoadedItem item = loadFile(request, *options, worker.isStopped);
        lock.lock();
        finish(worker, std::move(item));
    }
    worker.isRunning = false;
}

void ThumbLoaderThread::finish(Worker& worker, LoadedItem item)
{
    // Results of many small requests come together, so that the interface has time for other things.
    const size_t fewResults = 32;
    const bool isSeen = item.thumbnailDone;
    m_results.push_back({worker.ticket, std::move(item)});
    worker.ticket = 0;
    if (m_isAnnounced || !(isSeen || m_requests.empty() || m_results.size() >= fewResults))
        return;
    m_isAnnounced = true;
    // Emitted on a worker thread with the mutex locked, so a slot must not run directly here and
    // call takeResults(): it would wait for ever.
    emit hasResults();
}
