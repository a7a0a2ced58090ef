/*
 * Runs searches one after the other on a single worker thread. start() queues a request, run()
 * takes it and gathers the results in the State under its mutex, and a queued hasNews() leads to
 * deliver() on the object's own thread, which emits found() or finished(). cancel() raises the
 * epoch, by which the worker notices that its search no longer counts. The destructor joins the
 * thread, so the State outlives it.
 */
#include "filelister.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "archivereader.h"
#include "filewalk.h"

namespace {

struct Request {
    QStringList paths;
    Search search;
};

typedef std::chrono::steady_clock Clock;

// When to tell of what was found so far: soon, and then ever more rarely, since lists are sorted each time.
class Pauses {
public:
    // The first pause lasts 100 ms, the next 200, then 400, each counted from the call that found
    // the last one over.
    bool isOver()
    {
        const Clock::time_point now = Clock::now();
        if (now - m_start < m_length)
            return false;
        m_start = now;
        m_length *= 2;
        return true;
    }

private:
    Clock::time_point m_start = Clock::now();
    Clock::duration m_length = std::chrono::milliseconds(100);
};

}  // namespace

struct FileLister::State {
    // Needs the mutex. Both parts count, since a request leaves the queue when its search begins.
    bool isIdle() const { return requests.empty() && !isSearching; }

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<Request> requests;
    std::vector<FoundFile> found;
    QStringList folders;
    bool isSearching = false;  // for somebody who wants to know
    bool isEnding = false;
    std::atomic<unsigned> epoch{0};  // a new one begins when all searches are cancelled
};

FileLister::FileLister(QObject* parent) : QObject(parent), m_state(std::make_unique<State>())
{
    // Must stay queued: run() emits the signal with the mutex locked, and a direct call of
    // deliver() would lock it again on the same thread.
    connect(this, &FileLister::hasNews, this, &FileLister::deliver, Qt::QueuedConnection);
}

FileLister::~FileLister()
{
    end();
}

void FileLister::end()
{
    if (!m_thread.joinable())
        return;
    cancel();
    {
        const std::lock_guard<std::mutex> lock(m_state->mutex);
        m_state->isEnding = true;
    }
    m_state->changed.notify_all();
    m_thread.join();
}

void FileLister::start(const QStringList& paths, Search search)
{
    {
        const std::lock_guard<std::mutex> lock(m_state->mutex);
        if (m_state->isEnding)
            return;
        m_state->requests.push_back({paths, search});
    }
    m_isBusy = true;
    if (!m_thread.joinable())
        m_thread = std::thread([this] { run(); });
    m_state->changed.notify_all();
}

void FileLister::cancel()
{
    // Until the next start(), a hasNews() that is still in the event queue has no effect, as
    // deliver() returns at once.
    m_isBusy = false;
    const std::lock_guard<std::mutex> lock(m_state->mutex);
    ++m_state->epoch;
    m_state->isSearching = false;
    m_state->requests.clear();
    m_state->found.clear();
    m_state->folders.clear();
}

void FileLister::wait()
{
    {
        std::unique_lock<std::mutex> lock(m_state->mutex);
        m_state->changed.wait(lock, [this] { return m_state->isIdle(); });
    }
    // The queued call cannot arrive while this thread is blocked, so it is made here; when the
    // queued one comes later, it finds m_isBusy false unless a new search was started.
    deliver();
}

std::vector<FoundFile> FileLister::take()
{
    const std::lock_guard<std::mutex> lock(m_state->mutex);
    return std::exchange(m_state->found, {});
}

QStringList FileLister::takeFolders()
{
    const std::lock_guard<std::mutex> lock(m_state->mutex);
    return std::exchange(m_state->folders, {});
}

void FileLister::deliver()
{
    if (!m_isBusy)
        return;
    {
        const std::lock_guard<std::mutex> lock(m_state->mutex);
        // Updated before the signals, which go out with the mutex free, so that a connected slot
        // can call take() or start().
        m_isBusy = !m_state->isIdle();
    }
    if (m_isBusy)
        emit found();
    else
        emit finished();
}

void FileLister::run()
{
    State& state = *m_state;
    std::unique_lock<std::mutex> lock(state.mutex);
    while (true) {
        state.changed.wait(lock, [&] { return state.isEnding || !state.requests.empty(); });
        if (state.isEnding)
            return;
        const Request request = state.requests.front();
        state.requests.pop_front();
        state.isSearching = true;
        // Read under the same lock that removes the request, so a cancel() either clears the
        // request from the queue or makes this number outdated.
        const unsigned epoch = state.epoch;
        lock.unlock();

        const auto isStopped = [&] { return state.epoch != epoch; };
        Pauses pauses;
        const auto take = [&](FoundFile file) {
            {
                const std::lock_guard<std::mutex> guard(state.mutex);
                // Tested under the mutex, which cancel() also holds to raise the epoch and clear
                // the list, so no file of a cancelled search gets in afterwards.
                if (isStopped())
                    return;
                state.found.push_back(std::move(file));
            }
            if (pauses.isOver())
                emit hasNews();
        };
        QStringList folders;
        if (request.search == Search::ArchiveContent) {
            listArchive(request.paths.value(0), request.paths.value(1), take, isStopped);
        } else {
            FileWalk walk(request.search, take, isStopped);
            for (const QString& path : request.paths) {
                if (isStopped())
                    break;
                walk.add(path);
            }
            folders = walk.folders;
        }

        lock.lock();
        // The folders of a cancelled search are dropped, and cancel() has already reset
        // isSearching. The mutex stays locked, as the wait at the top of the loop requires.
        if (isStopped())
            continue;
        state.folders += folders;
        state.isSearching = false;
        state.changed.notify_all();
        emit hasNews();
    }
}
