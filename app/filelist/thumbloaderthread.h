// The thread that reads files for a list. It gets requests and gives results, both values of their own: it
// shares nothing with the interface but the two queues here.
#pragma once

#include <QThread>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "loadfile.h"

class ThumbLoaderThread : public QThread {
    Q_OBJECT

public:
    struct Request : LoadRequest {
        unsigned ticket;
    };
    struct Result {
        unsigned ticket;
        LoadedItem item;
    };

    explicit ThumbLoaderThread(QObject* parent) : QThread(parent) {}
    ~ThumbLoaderThread() override { end(); }

    void end();  // for good, with what it is doing

    void add(const std::vector<Request>& requests, const std::shared_ptr<const LoadOptions>& options);
    unsigned takeBack();         // the requests that have not begun; answers which one runs, 0 for none
    void stop(unsigned ticket);  // if it runs
    std::vector<Result> takeResults();

signals:
    void hasResults();
    // From the loader, on the interface thread: a pass begins when there is something to load, and ends when
    // nothing is left or it is stopped before.
    void loadStarted();
    void loadFinished(bool complete);

protected:
    void run() override;

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Request> m_requests;
    std::shared_ptr<const LoadOptions> m_options;
    std::vector<Result> m_results;
    unsigned m_running = 0;      // a ticket, 0 for none
    bool m_isAnnounced = false;  // that there are results
    bool m_isEnding = false;
    std::atomic<bool> m_isStopped{false};  // what runs
};
