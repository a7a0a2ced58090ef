// The threads that read files for a list. They get requests and give results, both values of their own: they
// share nothing with the interface but the two queues here.
#pragma once

#include <QObject>
#include <QVector>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "loadfile.h"

class ThumbLoaderThread : public QObject {
    Q_OBJECT

public:
    struct Request : LoadRequest {
        unsigned ticket;  // above 0
    };
    struct Result {
        unsigned ticket;
        LoadedItem item;
    };

    explicit ThumbLoaderThread(QObject* parent);
    ~ThumbLoaderThread() override { end(); }

    void end();  // for good, with what is being read

    void add(const std::vector<Request>& requests, const std::shared_ptr<const LoadOptions>& options);
    QVector<unsigned> takeBack();  // the requests that have not begun; answers which ones have
    void stop(unsigned ticket);    // if it has begun; it then has no result of use
    std::vector<Result> takeResults();

signals:
    void hasResults();
    // From the loader, on the interface thread: a pass begins when there is something to load, and ends when
    // nothing is left or it is stopped before.
    void loadStarted();
    void loadFinished(bool complete);

private:
    struct Worker {
        std::thread thread;
        bool isRunning = false;
        unsigned ticket = 0;  // of what it reads, 0 for nothing
        std::atomic<bool> isStopped{false};
    };

    void run(Worker& worker);
    void finish(Worker& worker, LoadedItem item);

    std::mutex m_mutex;  // for all below
    std::condition_variable m_changed;
    std::deque<Request> m_requests;
    std::shared_ptr<const LoadOptions> m_options;
    std::vector<Result> m_results;
    std::vector<Worker> m_workers;
    bool m_isAnnounced = false;  // that there are results
    bool m_isEnding = false;
};
