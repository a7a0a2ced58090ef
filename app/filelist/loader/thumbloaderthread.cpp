#include "app/filelist/loader/thumbloaderthread.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <list>
#include <mutex>
#include <thread>

#include "app/core/diskthreads.h"

namespace {

// Leaves CPU time for the GUI and other programs; more readers would not make the disk faster.
const size_t mostAtOnce = size_t(std::clamp(int(std::thread::hardware_concurrency()) / 2, 2, 4));
// A stopped job may stay blocked on an unresponsive disk, so extra threads are started to replace it.
const size_t mostThreads = 64;
// Idle threads exit, because a thread holds on to the memory used for its last pictures.
const std::chrono::seconds longestIdle(2);

struct Job {
    explicit Job(const ThumbLoaderThread::Request& request) : request(request) {}

    const ThumbLoaderThread::Request request;
    std::atomic<bool> stopRequested{false};
};

}  // namespace

struct ThumbLoaderThread::Queues {
    size_t wantedJobs() const;
    bool mayBegin(const FileFacts& file) const;
    std::deque<Request>::iterator nextRequest();
    void run();
    void announce(bool isSeen);

    std::mutex mutex;  // guards the members below
    std::condition_variable changed;
    ThumbLoaderThread* owner = nullptr;  // null after end()
    std::deque<Request> requests;
    std::shared_ptr<const LoadOptions> options;
    std::list<Job> jobs;  // what is being read
    std::vector<Result> results;
    bool isAnnounced = false;  // hasResults() was emitted for the pending results
    size_t threads = 0;
};

ThumbLoaderThread::ThumbLoaderThread(QObject* parent) : QObject(parent), m_queues(std::make_shared<Queues>())
{
    m_queues->owner = this;
}

void ThumbLoaderThread::end()
{
    const std::lock_guard<std::mutex> lock(m_queues->mutex);
    m_queues->owner = nullptr;
    for (Job& job : m_queues->jobs)
        job.stopRequested = true;
    m_queues->changed.notify_all();
}

void ThumbLoaderThread::add(const std::vector<Request>& requests,
                            const std::shared_ptr<const LoadOptions>& options)
{
    Queues& queues = *m_queues;
    const std::lock_guard<std::mutex> lock(queues.mutex);
    if (!queues.owner)
        return;
    queues.requests.insert(queues.requests.end(), requests.begin(), requests.end());
    queues.options = options;
    const size_t free = std::min(mostAtOnce - queues.wantedJobs(), queues.requests.size());
    for (; queues.threads < std::min(queues.jobs.size() + free, mostThreads); ++queues.threads)
        startDiskThread([shared = m_queues] { shared->run(); });
    queues.changed.notify_all();
}

QVector<unsigned> ThumbLoaderThread::takeBack()
{
    const std::lock_guard<std::mutex> lock(m_queues->mutex);
    m_queues->requests.clear();
    QVector<unsigned> begun;
    for (const Job& job : m_queues->jobs)
        begun.append(job.request.ticket);
    return begun;
}

void ThumbLoaderThread::stop(unsigned ticket)
{
    const std::lock_guard<std::mutex> lock(m_queues->mutex);
    for (Job& job : m_queues->jobs)
        if (job.request.ticket == ticket)
            job.stopRequested = true;
}

std::vector<ThumbLoaderThread::Result> ThumbLoaderThread::getListToUpdate()
{
    const std::lock_guard<std::mutex> lock(m_queues->mutex);
    m_queues->isAnnounced = false;
    return std::exchange(m_queues->results, {});
}

size_t ThumbLoaderThread::Queues::wantedJobs() const
{
    return size_t(std::count_if(jobs.begin(), jobs.end(), [](const Job& job) { return !job.stopRequested; }));
}

// Limits the threads that a hanging file (one) or folder (a few) can block, however often it is requested.
bool ThumbLoaderThread::Queues::mayBegin(const FileFacts& file) const
{
    size_t inFolder = 0;
    for (const Job& job : jobs) {
        if (job.request.file.folder != file.folder)
            continue;
        if (job.request.file.name == file.name)
            return false;
        ++inFolder;
    }
    return inFolder < mostAtOnce;
}

std::deque<ThumbLoaderThread::Request>::iterator ThumbLoaderThread::Queues::nextRequest()
{
    if (wantedJobs() >= mostAtOnce)
        return requests.end();
    return std::find_if(requests.begin(), requests.end(),
                        [this](const Request& request) { return mayBegin(request.file); });
}

void ThumbLoaderThread::Queues::run()
{
    std::unique_lock<std::mutex> lock(mutex);
    const auto hasNews = [this] { return !owner || nextRequest() != requests.end(); };
    while (changed.wait_for(lock, longestIdle, hasNews) && owner) {
        const auto request = nextRequest();
        const auto job = jobs.emplace(jobs.end(), *request);
        requests.erase(request);
        const std::shared_ptr<const LoadOptions> ofJob = options;
        lock.unlock();
        LoadedItem item = loadFile(job->request, *ofJob, job->stopRequested);
        lock.lock();

        const bool isSeen = job->request.depth == LoadDepth::Thumbnail;
        if (job->stopRequested)
            changed.notify_all();  // requests may have waited for its file
        else
            results.push_back({job->request.ticket, std::move(item)});
        jobs.erase(job);
        announce(isSeen);
    }
    --threads;
}

// Batches results so as not to flood the GUI thread. Thumbnails (isSeen) are announced at once.
void ThumbLoaderThread::Queues::announce(bool isSeen)
{
    const size_t fewResults = 32;
    if (!owner || isAnnounced || results.empty())
        return;
    isAnnounced = isSeen || results.size() >= fewResults || nextRequest() == requests.end();
    if (isAnnounced)
        emit owner->hasResults();
}
