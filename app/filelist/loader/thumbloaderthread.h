// The threads that read files for a list. They get requests and give results, both values of their own: they
// share nothing with the interface but the two queues, and no call here waits for them.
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

    void end();  // for good, with what is being read

    void add(const std::vector<Request>& requests, const std::shared_ptr<const LoadOptions>& options);
    QVector<unsigned> takeBack();  // the requests that have not begun; returns which ones have
    void stop(unsigned ticket);    // if it has begun; it then has no result
    std::vector<Result> getListToUpdate();

signals:
    void hasResults();
    // From the loader, on the GUI thread: a pass begins when there are rows to load, and ends when
    // nothing is left or it is stopped before.
    void loadStarted(int rows);
    void loadFinished(bool complete);

private:
    struct Queues;

    const std::shared_ptr<Queues> m_queues;
};
