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

QStringList HotFolderWatch::takeNewFiles(QHash<QString, QString>& places)
{
    const Lock lock(m_mutex);
    m_notices.wake();  // a retired one may be done now
    if (!m_outputs.isEmpty() || m_pendingFiles.isEmpty())
        return {};
    places[m_folder] = m_place;
    m_takenStamps = std::exchange(m_pendingStamps, {});
    return std::exchange(m_pendingFiles, {});
}

void HotFolderWatch::awaitChange(const QStringList& files)
{
    const Lock lock(m_mutex);
    for (const QString& file : files) {
        if (const auto stamp = m_takenStamps.constFind(file); stamp != m_takenStamps.constEnd())
            m_broken.push_back({file, *stamp});
    }
    m_notices.wake();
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
    QDeadlineTimer nextScan(QDeadlineTimer::Forever);  // set by the first of several changes
    QDeadlineTimer nextUnaskedLook(waits.scan);
    while (true) {
        QList<QStringList> outputs;
        std::vector<HotFolderSnapshot::Seen> broken;
        bool isRetired;
        {
            const Lock lock(m_mutex);
            if (m_isRetired && m_pendingFiles.isEmpty() && !snapshot.hasArrivals())
                m_listener = nullptr;
            if (!m_listener)
                return;
            outputs = m_outputs;
            broken = std::exchange(m_broken, {});
            isRetired = m_isRetired;
        }
        const bool looksUnasked = !isRetired && (snapshot.isUnwatched() || snapshot.isShared());
        const int rest = snapshot.isShared() ? waits.sharedRest : waits.rest;

        // Outputs are handled without delay, but need all notifications first: their run may have made their
        // folder.
        QDeadlineTimer deadline = outputs.isEmpty() && broken.empty() ? nextScan : QDeadlineTimer(0);
        if (looksUnasked || snapshot.awaitsChange())
            deadline = std::min(deadline, nextUnaskedLook);
        if (const qint64 wait = snapshot.millisecondsToRest(rest); wait >= 0)
            deadline = std::min(deadline, QDeadlineTimer(wait));
        const FolderNotices::Changes notices = m_notices.wait(deadline);
        if (!isRetired && !notices.folders.isEmpty()) {
            dropPending(snapshot.forget(notices.removed));
            if (changedFolders.isEmpty())
                nextScan.setRemainingTime(waits.scan);
            changedFolders += notices.folders;
        }
        const bool isTimeToLook = nextUnaskedLook.hasExpired();
        if (isTimeToLook)
            snapshot.lookAtBroken();
        if (looksUnasked && (isTimeToLook || !outputs.isEmpty()))
            changedFolders += FolderNotices::allFolders;
        if (changedFolders.contains(FolderNotices::allFolders) ||
            (!changedFolders.isEmpty() && (nextScan.hasExpired() || !outputs.isEmpty()))) {
            const QSet<int> changed = std::exchange(changedFolders, {});
            nextScan = QDeadlineTimer(QDeadlineTimer::Forever);
            if (!isRetired)
                dropPending(snapshot.scan(changed));
        }
        if (isTimeToLook)
            nextUnaskedLook.setRemainingTime(snapshot.isUnwatched() ? waits.scan : waits.sharedScan);
        if (!broken.empty())
            snapshot.awaitChange(broken);

        QStringList files;
        if (snapshot.millisecondsToRest(rest) == 0)
            files = snapshot.takeResting(rest);
        if (!files.isEmpty())
            addPending(files, snapshot);
        for (const QStringList& paths : outputs) {
            dropPending(snapshot.markKnown(paths));
            const Lock lock(m_mutex);
            m_outputs.removeFirst();
        }
        if (!outputs.isEmpty() || !files.isEmpty())
            notify(NewFiles);
    }
}

void HotFolderWatch::addPending(const QStringList& files, const HotFolderSnapshot& snapshot)
{
    QHash<QString, HotFolderSnapshot::Stamp> stamps;
    for (const QString& file : files)
        stamps[file] = HotFolderSnapshot::stampOf(file).value_or(HotFolderSnapshot::Stamp());
    const Lock lock(m_mutex);
    m_pendingFiles += files;
    m_folder = snapshot.folder();
    m_place = snapshot.place();
    for (auto stamp = stamps.cbegin(); stamp != stamps.cend(); ++stamp)
        m_pendingStamps[stamp.key()] = *stamp;
}
