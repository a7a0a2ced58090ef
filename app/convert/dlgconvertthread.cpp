#include "app/convert/dlgconvertthread.h"

#include "app/convert/applyaction.h"
#include "app/core/bridge/savepicture.h"

DlgConvertThread::DlgConvertThread(QObject* parent) : QThread(parent) {}

DlgConvertThread::~DlgConvertThread()
{
    end(QDeadlineTimer(QDeadlineTimer::Forever));
}

bool DlgConvertThread::end(QDeadlineTimer patience)
{
    {
        const QMutexLocker lock(&m_lock);
        m_stop = m_quit = true;
        m_changed.wakeAll();
    }
    return wait(patience);
}

void DlgConvertThread::apply(const QString& fileName, const Bitmap& picture, const ActionList& actions,
                             const ProcessContext::Output& output, int index)
{
    const QMutexLocker lock(&m_lock);
    m_request = {fileName, picture, actions, output, index, m_request.number + 1};
    m_isRequested = !picture.isNull();
    m_stop = true;
    if (isRunning())
        m_changed.wakeAll();
    else if (m_isRequested)
        start(LowPriority);
}

void DlgConvertThread::stop()
{
    const QMutexLocker lock(&m_lock);
    m_isRequested = false;
    ++m_request.number;
    m_stop = true;
    waitWhileBusy();
}

void DlgConvertThread::waitAndStop()
{
    const QMutexLocker lock(&m_lock);
    waitWhileBusy();
}

void DlgConvertThread::waitWhileBusy()
{
    while (m_isBusy || m_isRequested)
        m_changed.wait(&m_lock);
}

void DlgConvertThread::run()
{
    QMutexLocker lock(&m_lock);
    while (!m_quit) {
        if (!m_isRequested) {
            m_changed.wait(&m_lock);
            continue;
        }
        const Request request = m_request;
        m_isRequested = m_stop = false;
        m_isBusy = true;
        lock.unlock();
        QStringList failures;
        const Bitmap result = process(request, failures);
        deliver(result, failures, request.number);
        lock.relock();
        m_isBusy = false;
        m_changed.wakeAll();
    }
}

// A newer request may come while the result waits in the owner's queue.
void DlgConvertThread::deliver(const Bitmap& result, const QStringList& failures, unsigned number)
{
    QMetaObject::invokeMethod(
        this,
        [this, result, failures, number] {
            if (number == m_request.number)  // only this thread changes it
                emit processFinished(result, failures);
        },
        Qt::QueuedConnection);
}

// Returns a null bitmap if the pass was stopped.
Bitmap DlgConvertThread::process(const Request& request, QStringList& failures) const
{
    if (request.actions.isEmpty())
        return m_stop ? Bitmap() : request.picture;
    const Bitmap result = request.picture.copy();
    if (result.isNull())
        return {};
    const ProcessContext context = {request.index, "OUTPUT_FILENAME.EXT", request.output, {}, &m_stop};
    for (const auto& [action, params] : request.actions) {
        if (m_stop)
            return {};
        const QString failure = applyAction(*action, request.fileName, result.bitmap(), params, context);
        if (!failure.isEmpty())
            failures += failure;
    }
    // If the profile is not written, viewers will interpret the pixel values as sRGB.
    const bool writesProfile =
        request.output.keepsProfile && TVK::holdsProfileOf(request.output.format, *result.bitmap());
    if (context.outcome.hasConvertedProfile && !writesProfile)
        tvkRemoveMetadata(&result.bitmap()->Metadata, tvkMetaIcc);
    return m_stop ? Bitmap() : result;
}
