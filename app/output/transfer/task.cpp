/*
 * Runs work on another thread while a local event loop keeps the GUI alive. Task and worker share
 * a TaskContext, which the worker's closure keeps alive even after the Task is gone. The
 * destructor cancels and then clears the context's task pointer under the lock, after which post()
 * drops whatever it is given.
 */
#include "app/output/transfer/task.h"

#include <QEventLoop>
#include <csignal>

#include "app/core/diskthreads.h"

namespace {

// Writing to a socket that was shut down must return an error, not kill the program.
void blockBrokenPipeSignal()
{
    sigset_t brokenPipe;
    sigemptyset(&brokenPipe);
    sigaddset(&brokenPipe, SIGPIPE);
    // Applies to the calling thread only, so it must run on the worker.
    pthread_sigmask(SIG_BLOCK, &brokenPipe, nullptr);
}

}  // namespace

void TaskContext::setProgress(qint64 done, qint64 total)
{
    if (total <= 0)
        return;
    const int percent = int(qMin(done, total) * 100 / total);
    // The percentage starts at -1, so 0 is reported too. 150 of 200 gives 75, and anything beyond
    // the total gives 100.
    if (std::exchange(m_percent, percent) != percent)
        post([this, percent] { emit m_task->progress(percent); });
}

void TaskContext::post(std::function<void()> function)
{
    const std::lock_guard lock(m_lock);
    if (m_task)
        QMetaObject::invokeMethod(m_task, std::move(function), Qt::QueuedConnection);
}

void TaskContext::setInterrupt(std::function<void()> interrupt)
{
    const std::lock_guard lock(m_lock);
    m_interrupt = std::move(interrupt);
}

Task::Task(QObject* parent) : QObject(parent), m_context(std::make_shared<TaskContext>())
{
    m_context->m_task = this;
}

Task::~Task()
{
    cancel();
    const std::lock_guard lock(m_context->m_lock);
    m_context->m_task = nullptr;
}

void Task::cancel()
{
    // Set before the interrupt runs, so that woken work finds itself cancelled.
    m_context->m_isCancelled = true;
    const std::lock_guard lock(m_context->m_lock);
    if (m_context->m_interrupt)
        m_context->m_interrupt();
}

bool Task::wait(const std::function<void(TaskContext&)>& work)
{
    QEventLoop loop;
    bool hasEnded = false;
    connect(this, &Task::workEnded, &loop, [&] {
        hasEnded = true;
        loop.quit();
    });
    const auto run = [this, work, context = m_context] {
        blockBrokenPipeSignal();
        work(*context);
        context->post([this] { emit workEnded(); });
    };
    startDiskThread(run, DiskWork::Changes);  // a cancelled transfer may tidy up at the other end
    loop.exec();
    // The loop also ends when the program quits; the work is then told to stop, but not waited
    // for.
    if (!hasEnded)
        cancel();
    return hasEnded;
}
