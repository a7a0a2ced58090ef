// Applies the actions to one picture in the background, for the preview. The latest request counts.
#pragma once

#include <QMutex>
#include <QThread>
#include <QWaitCondition>
#include <atomic>

#include "app/convert/actions/processbase.h"
#include "app/core/bridge/bitmap.h"

class DlgConvertThread : public QThread {
    Q_OBJECT

public:
    explicit DlgConvertThread(QObject* parent = nullptr);
    ~DlgConvertThread() override;

    // Ends the pass under way without a result. A null picture starts none.
    void apply(const QString& fileName, const Bitmap& picture, const ActionList& actions,
               const ProcessContext::Output& output = {});
    void stop();         // the pass under way ends without a result
    void waitAndStop();  // the pass under way ends by itself

signals:
    // On the owner's thread, and never for a request that has been replaced. The picture is null
    // without memory. As in a run, the pass goes on after an action that fails; each has a line.
    void processFinished(const Bitmap& picture, const QStringList& failures);

protected:
    void run() override;

private:
    struct Request {
        QString fileName;
        Bitmap picture;
        ActionList actions;
        ProcessContext::Output output;
        unsigned number = 0;
    };

    Bitmap process(const Request& request, QStringList& failures) const;
    void deliver(const Bitmap& result, const QStringList& failures, unsigned number);
    void waitWhileBusy();

    QMutex m_lock;  // guards the members below
    QWaitCondition m_changed;
    Request m_request;
    bool m_isRequested = false, m_isBusy = false, m_quit = false;
    std::atomic<bool> m_stop{false};  // also read without the lock
};
