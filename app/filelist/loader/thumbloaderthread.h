// The thread pool that reads files for a list. Requests and results are passed by value; the threads share
// only the two queues with the GUI thread, and no method here waits for them.
#pragma once

#include <QObject>
#include <QVector>
#include <memory>
#include <vector>

#include "app/filelist/loader/loadfile.h"

class ThumbLoaderThread : public QObject {
    Q_OBJECT

public:
    struct Request : LoadRequest {
        unsigned ticket;
    };
    struct Result {
        unsigned ticket;
        LoadedItem item;
    };

    explicit ThumbLoaderThread(QObject* parent);
    ~ThumbLoaderThread() override { end(); }

    void end();  // shuts down permanently, aborting the running requests

    void add(const std::vector<Request>& requests, const std::shared_ptr<const LoadOptions>& options);
    QVector<unsigned> takeBack();  // drops the queued requests; returns the tickets of running ones
    void stop(unsigned ticket);    // aborts a running request, which then yields no result
    std::vector<Result> getListToUpdate();

signals:
    void hasResults();
    // Emitted by ThumbLoader on the GUI thread. Loading starts when there are rows to load, and finishes when
    // none are left or it is stopped.
    void loadStarted(int rows);
    void loadFinished(bool complete);

private:
    struct Queues;

    const std::shared_ptr<Queues> m_queues;
};
