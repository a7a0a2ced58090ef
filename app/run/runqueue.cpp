#include "app/run/runqueue.h"

#include <utility>

RunQueue::RunQueue()
{
    m_retry.setSingleShot(true);
    m_retry.setInterval(2000);
    connect(&m_retry, &QTimer::timeout, this, &RunQueue::next);
}

void RunQueue::convertList(const RunSettings& settings, const Files& files, QWidget* window)
{
    m_listRun = {settings, files, window};
    next();
}

QStringList RunQueue::takeHeldBack()
{
    m_reason.clear();
    return std::exchange(m_heldBack, {});
}

void RunQueue::next()
{
    if (isRunUnderWay())
        return;
    if (m_listRun) {
        if (const std::optional<QStringList> files = m_listRun->files()) {
            const Request run = *std::exchange(m_listRun, {});
            begin(run, *files);
        }
        return;
    }

    if (m_takeNewFiles)
        m_heldBack += m_takeNewFiles();
    if (m_heldBack.isEmpty())
        return;
    const std::optional<RunSettings> settings = m_settingsSource();
    const auto obstacle = settings ? settings->obstacle(RunSettings::Unattended) : std::nullopt;
    if (settings && !obstacle)
        return begin({*settings, {}, nullptr}, takeHeldBack());
    m_retry.start();
    if (obstacle && std::exchange(m_reason, obstacle->text) != obstacle->text)
        emit heldBack(obstacle->text);
}

void RunQueue::begin(const Request& request, const QStringList& files)
{
    m_run = std::make_unique<BatchRun>(request.settings, files, request.window);
    connect(m_run.get(), &BatchRun::ended, this, &RunQueue::onEnded);
    emit began(m_run.get());
    if (request.wish != BatchRun::Everything)
        m_run->stop(request.wish);
    m_run->start();
}

void RunQueue::onEnded()
{
    emit ended(m_run.get());
    nextLater();
}

// The next run replaces the last one, of whose end some may still be hearing.
void RunQueue::nextLater()
{
    QMetaObject::invokeMethod(this, &RunQueue::next, Qt::QueuedConnection);
}

void RunQueue::stop(BatchRun::Wish left)
{
    if (isRunUnderWay()) {
        m_run->stop(left);
        if (left == BatchRun::Nothing)
            m_listRun.reset();
    }
    if (m_listRun) {  // it still begins, and says at once that it was stopped
        m_listRun->files = [] { return QStringList(); };
        m_listRun->wish = left;
        nextLater();
    }
}
