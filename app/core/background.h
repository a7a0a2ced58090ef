// For work that may never end, such as a look at a network folder: nobody waits for it.
// So it must use nothing but what it has copied.
#pragma once

#include <QFutureWatcher>

#include "app/core/diskthreads.h"

// The result is handed over in the owner's thread, unless the owner has gone by then.
template <class Work, class Done>
void inBackground(QObject* owner, Work work, Done done)
{
    using Result = decltype(work());
    auto* const watcher = new QFutureWatcher<Result>(owner);
    QObject::connect(watcher, &QFutureWatcherBase::finished, owner, [watcher, done] {
        watcher->deleteLater();
        done(watcher->result());
    });
    QFutureInterface<Result> promise(QFutureInterfaceBase::Started);
    watcher->setFuture(promise.future());
    startDiskThread([promise, work]() mutable {
        const Result result = work();
        promise.reportFinished(&result);
    });
}
