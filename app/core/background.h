// Runs work that may block forever, such as access to a network folder. Nobody waits for it, so it must
// capture everything by value.
#pragma once

#include <QFutureWatcher>

#include "app/core/diskthreads.h"

// `done` gets the result on the owner's thread, unless the owner has been destroyed by then.
template <class Work, class Done>
void inBackground(QObject* owner, Work work, Done done, DiskWork kind = DiskWork::Reads)
{
    using Result = decltype(work());
    auto* const watcher = new QFutureWatcher<Result>(owner);
    QObject::connect(watcher, &QFutureWatcherBase::finished, owner, [watcher, done] {
        watcher->deleteLater();
        done(watcher->result());
    });
    QFutureInterface<Result> promise(QFutureInterfaceBase::Started);
    watcher->setFuture(promise.future());
    const auto run = [promise, work]() mutable {
        const Result result = work();
        promise.reportFinished(&result);
    };
    startDiskThread(run, kind);
}
