#include "app/main/hotfolders/hotfolderwatch.h"

#include <algorithm>
#include <utility>

#include "app/core/diskthreads.h"

typedef std::lock_guard<std::mutex> Lock;

std::shared_ptr<HotFolderWatch> HotFolderWatch::start(const HotFolder& folder, const QStringList& extensions,
                                                      HotFolderWaits waits,
                                                      std::shared_ptr<FolderClaims> claims, Listener listener)
{
    const auto watch = std::make_shared<HotFolderWatch>();
    watch->m_listener = std::move(listener);
    startDiskThread([=] {
        HotFolderSnapshot snapshot(folder, extensions, watch->m_notices, *claims);
        watch->notify(Watching);
        watch->run(snapshot, waits);
    });
    return watch;
}

QStringList HotFolderWatch::takeNewFiles()
{
    const Lock lock(m_mutex);
    m_notices.wake();  // a retired one may be done now
    return m_outputs.isEmpty() ? std::exchange(m_pendingFiles, {}) : QStringList();
}

void HotFolderWatch::markKnown(const QStringList& outputs)
{
    const Lock lock(m_mutex);
    if (m_listener && !outputs.isEmpty())
        m_outputs.append(outputs);
    m_notices.wake();
}

void HotFolderWatch::retire()
{
    const Lock lock(m_mutex);
    m_isRetired = true;
    m_notices.wake();
}

void HotFolderWatch::end()
{
    const Lock lock(m_mutex);
    m_listener = nullptr;
    m_notices.wake();
}

bool HotFolderWatch::hasEnded()
{
    const Lock lock(m_mutex);
    return !m_listener;
}

void HotFolderWatch::notify(News news)
{
    const Lock lock(m_mutex);
    if (m_listener && (news == Watching || !m_pendingFiles.isEmpty()))
        m_listener(news);
}

void HotFolderWatch::dropPending(const QSet<QString>& paths)
{
    if (paths.isEmpty())
        return;
    const auto isDropped = [&](const QString& path) { return paths.contains(path); };
    const Lock lock(m_mutex);
    m_pendingFiles.erase(std::remove_if(m_pendingFiles.begin(), m_pendingFiles.end(), isDropped),
                         m_pendingFiles.end());
}

void HotFolderWatch::run(HotFolderSnapshot& snapshot, HotFolderWaits waits)
{
    QSet<int> changedFolders;
    // Times the next scan while folders have changed, and otherwise the wait for new files to stop changing.
    QDeadlineTimer deadline(waits.rest);
    while (true) {
        QList<QStringList> outputs;
        bool isRetired;
        {
            const Lock lock(m_mutex);
            if (m_isRetired && m_pendingFiles.isEmpty() && !snapshot.hasArrivals())
                m_listener = nullptr;
            if (!m_listener)
                return;
            outputs = m_outputs;
            isRetired = m_isRetired;
        }

        // Outputs are handled without delay, but need all notifications first: their run may have made their
        // folder.
        const FolderNotices::Changes notices =
            m_notices.wait(outputs.isEmpty() ? deadline : QDeadlineTimer(0));
        if (!isRetired && !notices.folders.isEmpty()) {
            dropPending(snapshot.forget(notices.removed));
            changedFolders += notices.folders;
            deadline.setRemainingTime(waits.scan);
        }
        const bool looksUnasked = !isRetired && snapshot.isUnwatched();
        if (looksUnasked && !outputs.isEmpty())
            changedFolders += FolderNotices::allFolders;

        if (!changedFolders.isEmpty() && (deadline.hasExpired() || !outputs.isEmpty())) {
            const QSet<int> changed = std::exchange(changedFolders, {});
            if (!isRetired)
                dropPending(snapshot.scan(changed));
            deadline.setRemainingTime(waits.rest);
        } else if (deadline.hasExpired()) {
            const QStringList files = snapshot.takeResting();
            deadline.setRemainingTime(snapshot.hasArrivals() ? waits.rest : -1);
            if (looksUnasked) {
                changedFolders += FolderNotices::allFolders;
                deadline.setRemainingTime(waits.scan);
            }
            {
                const Lock lock(m_mutex);
                m_pendingFiles += files;
            }
            if (!files.isEmpty() && outputs.isEmpty())
                notify(NewFiles);
        }

        for (const QStringList& paths : outputs) {
            dropPending(snapshot.markKnown(paths));
            const Lock lock(m_mutex);
            m_outputs.removeFirst();
        }
        if (!outputs.isEmpty())
            notify(NewFiles);
    }
}
