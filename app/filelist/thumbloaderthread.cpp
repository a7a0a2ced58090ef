#include "thumbloaderthread.h"

void ThumbLoaderThread::end()
{
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_isEnding = m_isStopped = true;
    }
    m_changed.notify_all();
    wait();
}

void ThumbLoaderThread::add(const std::vector<Request>& requests,
                            const std::shared_ptr<const LoadOptions>& options)
{
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        if (m_isEnding)
            return;
        m_requests.insert(m_requests.end(), requests.begin(), requests.end());
        m_options = options;
    }
    if (!isRunning())
        start(LowPriority);
    m_changed.notify_all();
}

unsigned ThumbLoaderThread::takeBack()
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    m_requests.clear();
    return m_running;
}

void ThumbLoaderThread::stop(unsigned ticket)
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    if (ticket && m_running == ticket)
        m_isStopped = true;
}

std::vector<ThumbLoaderThread::Result> ThumbLoaderThread::takeResults()
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    m_isAnnounced = false;
    return std::exchange(m_results, {});
}

void ThumbLoaderThread::run()
{
    std::unique_lock<std::mutex> lock(m_mutex);
    while (true) {
        m_changed.wait(lock, [this] { return m_isEnding || !m_requests.empty(); });
        if (m_isEnding)
            return;
        const Request request = m_requests.front();
        m_requests.pop_front();
        const std::shared_ptr<const LoadOptions> options = m_options;
        m_running = request.ticket;
        m_isStopped = false;
        lock.unlock();

        LoadedItem item = loadFile(request, *options, m_isStopped);

        lock.lock();
        m_running = 0;
        m_results.push_back({request.ticket, std::move(item)});
        // Results of many small requests come together, so that the interface has time for other things.
        const size_t fewResults = 32;
        const bool isSeen = m_results.back().item.thumbnailDone;
        if (!m_isAnnounced && (isSeen || m_requests.empty() || m_results.size() >= fewResults)) {
            m_isAnnounced = true;
            emit hasResults();
        }
    }
}
