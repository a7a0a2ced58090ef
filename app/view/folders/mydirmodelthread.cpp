/*
 * A worker thread takes folders from a queue and reports those without matching entries; add()
 * fills the queue and starts or wakes the worker.
 */
#include "app/view/folders/mydirmodelthread.h"

#include <QDirIterator>

MyDirModelThread::~MyDirModelThread()
{
    m_lock.lock();
    // Set under the lock, so that run() cannot miss it between testing m_stop and waiting.
    m_stop = true;
    m_lock.unlock();
    m_changed.wakeAll();
    wait();
}

void MyDirModelThread::add(const QStringList& folders, QDir::Filters filters)
{
    const QMutexLocker lock(&m_lock);
    m_queue = folders + m_queue;
    m_filters = filters;
    m_changed.wakeAll();
    start(LowPriority);
}

void MyDirModelThread::run()
{
    QMutexLocker lock(&m_lock);
    while (!m_stop) {
        if (m_queue.isEmpty()) {
            m_changed.wait(&m_lock);
            continue;
        }
        const QString folder = m_queue.takeFirst();
        const QDir::Filters filters = m_filters;
        // Released while the disk is read, so add() need not wait for a slow drive.
        lock.unlock();
        if (!QDirIterator(folder, filters).hasNext())
            emit childrenChecked(folder);
        lock.relock();
    }
}
