/*
 * Runs queued searches on one disk thread and hands their results to the owner in batches. start()
 * adds a request to a shared Searches object, whose run() works through the queue while callbacks
 * append files under the mutex. The pause timer and the end of the thread both lead to deliver(),
 * which emits found() or finished(); the receiver then collects the files with take(). The timer
 * doubles as the busy state, so it runs from the first start() until the end is delivered or the
 * search is cancelled.
 */
#include "app/filelist/loader/filelister.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "app/core/diskthreads.h"
#include "app/filelist/items/archivereader.h"
#include "app/filelist/loader/filewalk.h"

namespace {

struct Request {
    QStringList paths;
    Search search;
    bool withFacts;
};

// The interval between found() signals starts short and grows, because the list is re-sorted each time.
const int firstPause = 100, longestPause = 1600;  // milliseconds

}  // namespace

// The search queue, shared with the worker thread. Cancelling abandons it, because that thread may be blocked
// in disk I/O; later searches get a new queue and thread.
struct FileLister::Searches {
    void run();
    QStringList search(const Request& request);

    std::atomic<bool> isCancelled{false};
    std::mutex mutex;  // guards the members below, and setting isCancelled
    std::condition_variable ended;
    FileLister* owner = nullptr;
    std::deque<Request> requests;
    bool isRunning = false;
    std::vector<FoundFile> found;
    QStringList folders;
};

FileLister::FileLister(QObject* parent) : QObject(parent)
{
    // run() emits threadEnded() on the worker thread with the mutex held. Queuing moves deliver()
    // to this object's thread and avoids a deadlock on that mutex.
    connect(this, &FileLister::threadEnded, this, &FileLister::deliver, Qt::QueuedConnection);
    connect(&m_pause, &QTimer::timeout, this, [this] {
        // The pauses run 100, 200, 400, 800 and 1600 ms, then stay at 1600.
        m_pause.setInterval(qMin(2 * m_pause.interval(), longestPause));
        deliver();
    });
}

FileLister::~FileLister()
{
    cancel();
}

void FileLister::end()
{
    cancel();
    m_hasEnded = true;
}

void FileLister::start(const QStringList& paths, Search search, bool withFacts)
{
    if (m_hasEnded)
        return;
    if (!m_searches)
        m_searches = std::make_shared<Searches>();
    // A request added to a running search must not reset the grown interval.
    if (!isBusy())
        m_pause.start(firstPause);
    const std::lock_guard<std::mutex> lock(m_searches->mutex);
    m_searches->owner = this;
    m_searches->requests.push_back({paths, search, withFacts});
    // One thread serves the whole queue. Its lambda holds a shared pointer, so the queue outlives
    // a cancel() or the lister itself.
    if (!std::exchange(m_searches->isRunning, true))
        startDiskThread([searches = m_searches] { searches->run(); });
}

void FileLister::cancel()
{
    m_pause.stop();
    // Results not yet taken are given up with the queue. Setting the flag under the mutex means
    // that run() is either past its emit or will see the flag, so it does not use an owner that is
    // gone.
    if (const std::shared_ptr<Searches> searches = std::exchange(m_searches, {})) {
        const std::lock_guard<std::mutex> lock(searches->mutex);
        searches->isCancelled = true;
    }
}

void FileLister::wait(int milliseconds)
{
    if (!isBusy())
        return;
    {
        std::unique_lock<std::mutex> lock(m_searches->mutex);
        // Waiting releases the mutex, which the worker needs to store files and to finish.
        m_searches->ended.wait_for(lock, std::chrono::milliseconds(milliseconds),
                                   [this] { return !m_searches->isRunning; });
    }
    deliver();
}

std::vector<FoundFile> FileLister::take()
{
    if (!m_searches)
        return {};
    const std::lock_guard<std::mutex> lock(m_searches->mutex);
    return std::exchange(m_searches->found, {});
}

QStringList FileLister::takeFolders()
{
    if (!m_searches)
        return {};
    const std::lock_guard<std::mutex> lock(m_searches->mutex);
    return std::exchange(m_searches->folders, {});
}

void FileLister::deliver()
{
    if (!isBusy())
        return;
    {
        // The lock ends before the signals are emitted, because a slot may call take(), which
        // locks the same mutex.
        const std::lock_guard<std::mutex> lock(m_searches->mutex);
        if (!m_searches->isRunning)
            m_pause.stop();
    }
    if (isBusy())
        emit found();
    else
        emit finished();
}

void FileLister::Searches::run()
{
    std::unique_lock<std::mutex> lock(mutex);
    while (!isCancelled && !requests.empty()) {
        const Request request = requests.front();
        requests.pop_front();
        lock.unlock();
        const QStringList entered = search(request);
        lock.lock();
        folders += entered;
    }
    // Cleared under the same lock that saw the queue empty, so a concurrent start() either has its
    // request picked up by the loop or starts a new thread.
    isRunning = false;
    ended.notify_all();
    if (!isCancelled)
        emit owner->threadEnded();
}

// Returns the folders that were scanned.
QStringList FileLister::Searches::search(const Request& request)
{
    const auto isStopped = [this] { return bool(isCancelled); };
    const auto take = [this](FoundFile file) {
        const std::lock_guard<std::mutex> lock(mutex);
        found.push_back(std::move(file));
    };
    // Must be handled before FileWalk, whose rules table has no row for archives.
    if (request.search == Search::ArchiveContent) {
        ListArchiveItems(request.paths.value(0), request.paths.value(1), take, isStopped);
        return {};
    }
    FileWalk walk(request.search, request.withFacts, take, isStopped);
    for (const QString& path : request.paths)
        if (!isStopped())
            walk.add(path);
    return walk.folders;
}
