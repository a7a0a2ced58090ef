// Applies the actions to one picture in the background, for the preview. A new request replaces the last.
#pragma once

#include <QDeadlineTimer>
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

    // Cancels the current pass and starts a new one, unless the picture is null.
    void apply(const QString& fileName, const Bitmap& picture, const ActionList& actions,
               const ProcessContext::Output& output = {}, int index = 1);
    void stop();         // cancels the current pass
    void waitAndStop();  // lets the current pass finish
    // For good. Returns false if the current action still runs then.
    bool end(QDeadlineTimer patience);

signals:
    // Emitted on the owner's thread, and never for a superseded request. The picture is null when out of
    // memory. As in a run, the pass continues after a failed action; each failure adds a message.
    void processFinished(const Bitmap& picture, const QStringList& failures);

protected:
    void run() override;

private:
    struct Request {
        QString fileName;
        Bitmap picture;
        ActionList actions;
        ProcessContext::Output output;
        int index = 1;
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
