/*
 * Runs a loop on a disk thread that turns folder notifications and other threads' requests into
 * files to hand out. Each round copies the requests under m_mutex, waits for notifications until
 * the nearest deadline, rescans if that is due, and moves rested arrivals to the pending files,
 * which takeNewFiles() empties. The snapshot belongs to that thread alone; callers see only copies
 * in the members that m_mutex guards. Requests just set such members and wake the loop, so none of
 * them touches the disk.
 */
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
    // The copied shared pointers keep the watch and the claims alive for the thread, even if the
    // caller drops its own. The snapshot is built here because that already accesses the disk,
    // which can hang.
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
    // The stamps outlive the pending list, so that awaitChange() can later tell which state of a
    // file was handed out.
    for (auto stamp = m_pendingStamps.cbegin(); stamp != m_pendingStamps.cend(); ++stamp)
        m_takenStamps[stamp.key()] = *stamp;
    m_pendingStamps.clear();
    return std::exchange(m_pendingFiles, {});
}

QStringList HotFolderWatch::newFiles()
{
    const Lock lock(m_mutex);
    QSet<QString> outputs;
    for (const QStringList& paths : qAsConst(m_outputs))
        outputs += QSet<QString>(paths.begin(), paths.end());
    QStringList files = m_pendingFiles + m_arrivals;
    files.erase(std::remove_if(files.begin(), files.end(),
                               [&](const QString& file) { return outputs.contains(file); }),
                files.end());
    return files;
}

bool HotFolderWatch::hasNewFiles()
{
    const Lock lock(m_mutex);
    return m_listener && (!m_arrivals.isEmpty() || !m_pendingFiles.isEmpty() || !m_outputs.isEmpty());
}

void HotFolderWatch::look()
{
    const Lock lock(m_mutex);
    // An ended thread would never clear the flag, and a retired one no longer scans, so
    // awaitLook() must not wait for them.
    m_isLookWanted = m_listener && !m_isRetired;
    m_notices.wake();
}

void HotFolderWatch::awaitLook(QDeadlineTimer deadline)
{
    std::unique_lock<std::mutex> lock(m_mutex);
    m_hasLooked.wait_for(lock, std::chrono::milliseconds(deadline.remainingTime()),
                         [this] { return !m_isLookWanted; });
}

void HotFolderWatch::awaitChange(const QStringList& files, const QStringList& others)
{
    const Lock lock(m_mutex);
    for (const QString& file : files) {
        if (const auto stamp = m_takenStamps.constFind(file); stamp != m_takenStamps.constEnd())
            m_broken.push_back({file, *stamp});
    }
    for (const QString& file : files + others)
        m_takenStamps.remove(file);
    m_notices.wake();
}

void HotFolderWatch::markKnown(const QStringList& outputs)
{
    const Lock lock(m_mutex);
    if (m_listener)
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
    // The listener runs under the lock. So end() cannot return during a call, but the listener
    // must not call the locking methods of this watch itself: the mutex is not recursive.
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

// What others have asked for since the last round.
struct HotFolderWatch::Requests {
    // A copy: the originals stay in m_outputs, and block takeNewFiles(), until handOver() has
    // compared them.
    QList<QStringList> outputs;
    std::vector<HotFolderSnapshot::Seen> broken;
    bool isRetired = false, isLookWanted = false;

    bool areUrgent() const { return isLookWanted || !outputs.isEmpty(); }
};

struct HotFolderWatch::Schedule {
    const HotFolderWaits waits;
    QSet<int> changedFolders;
    QDeadlineTimer nextScan;  // set by the first of several changes
    QDeadlineTimer nextUnaskedLook;
};

void HotFolderWatch::run(HotFolderSnapshot& snapshot, HotFolderWaits waits)
{
    Schedule schedule = {waits, {}, QDeadlineTimer(QDeadlineTimer::Forever), QDeadlineTimer(waits.scan)};
    while (const std::optional<Requests> requests = takeRequests(snapshot)) {
        const int rest = snapshot.isShared() ? waits.sharedRest : waits.rest;
        awaitChanges(snapshot, *requests, rest, schedule);
        lookAtFolders(snapshot, *requests, schedule);
        if (!requests->broken.empty())
            snapshot.awaitChange(requests->broken);
        handOver(snapshot, requests->outputs, rest);
        // Tests the copy, not m_isLookWanted: a look first asked for during this round may have
        // come after the scan, and is left to the next round.
        if (requests->isLookWanted) {
            const Lock lock(m_mutex);
            m_arrivals = snapshot.arrivals();
            m_isLookWanted = false;
            m_hasLooked.notify_all();
        }
    }
}

// Returns nothing when the work is done.
std::optional<HotFolderWatch::Requests> HotFolderWatch::takeRequests(const HotFolderSnapshot& snapshot)
{
    const Lock lock(m_mutex);
    m_arrivals = snapshot.arrivals();
    // A retired watch goes on until its last arrival has rested and been taken or dropped.
    // Clearing the listener then makes hasEnded() true.
    if (m_isRetired && m_pendingFiles.isEmpty() && m_arrivals.isEmpty())
        m_listener = nullptr;
    if (!m_listener)
        return {};
    return Requests{m_outputs, std::exchange(m_broken, {}), m_isRetired, m_isLookWanted};
}

void HotFolderWatch::awaitChanges(HotFolderSnapshot& snapshot, const Requests& requests, int rest,
                                  Schedule& schedule)
{
    // Outputs are handled without delay, but need all notifications first: their run may have made their
    // folder.
    const bool isAsked = requests.areUrgent() || !requests.broken.empty();
    QDeadlineTimer deadline = isAsked ? QDeadlineTimer(0) : schedule.nextScan;
    if (looksUnasked(snapshot, requests) || snapshot.awaitsChange())
        deadline = std::min(deadline, schedule.nextUnaskedLook);
    if (const qint64 wait = snapshot.millisecondsToRest(rest); wait >= 0)
        deadline = std::min(deadline, QDeadlineTimer(wait));
    const FolderNotices::Changes notices = m_notices.wait(deadline);
    if (requests.isRetired || notices.folders.isEmpty())
        return;
    // Done at once, not with the delayed scan: a file removed and made again before that scan
    // would otherwise pass for the known one.
    dropPending(snapshot.forget(notices.removed));
    // Only the first change sets the deadline. With changes at 0, 400 and 900 ms, the scan is due
    // at 1000 ms by default; moving it each time would let a busy folder put it off forever.
    if (schedule.changedFolders.isEmpty())
        schedule.nextScan.setRemainingTime(schedule.waits.scan);
    schedule.changedFolders += notices.folders;
}

bool HotFolderWatch::looksUnasked(const HotFolderSnapshot& snapshot, const Requests& requests)
{
    return !requests.isRetired && (snapshot.isUnwatched() || snapshot.isShared());
}

void HotFolderWatch::lookAtFolders(HotFolderSnapshot& snapshot, const Requests& requests, Schedule& schedule)
{
    const bool isTimeToLook = schedule.nextUnaskedLook.hasExpired(), isUrgent = requests.areUrgent();
    if (isTimeToLook)
        snapshot.lookAtBroken();
    QSet<int>& changed = schedule.changedFolders;
    if (looksUnasked(snapshot, requests) && (isTimeToLook || isUrgent))
        changed += FolderNotices::allFolders;
    if (changed.contains(FolderNotices::allFolders) ||
        (!changed.isEmpty() && (schedule.nextScan.hasExpired() || isUrgent))) {
        const QSet<int> folders = std::exchange(changed, {});
        // Left expired, this deadline would end every later wait at once and keep the loop
        // spinning.
        schedule.nextScan = QDeadlineTimer(QDeadlineTimer::Forever);
        if (!requests.isRetired)
            dropPending(snapshot.scan(folders));
    }
    // Set after the scan, so that a slow disk gets the whole pause. By default an unwatched folder
    // is looked at again after 1000 ms, a shared one that is watched after 5000 ms.
    if (isTimeToLook)
        schedule.nextUnaskedLook.setRemainingTime(snapshot.isUnwatched() ? schedule.waits.scan
                                                                         : schedule.waits.sharedScan);
}

// Offers the files that have rested, once they were compared with the outputs of runs.
void HotFolderWatch::handOver(HotFolderSnapshot& snapshot, const QList<QStringList>& outputs, int rest)
{
    QStringList files;
    if (snapshot.millisecondsToRest(rest) == 0)
        files = snapshot.takeResting(rest);
    if (!files.isEmpty())
        addPending(files, snapshot);
    // The rested files were added first, so that an output among them is dropped again here. Until
    // the last list is removed takeNewFiles() returns nothing, so no caller can take it in
    // between.
    for (const QStringList& paths : outputs) {
        dropPending(snapshot.markKnown(paths));
        const Lock lock(m_mutex);
        // The public markKnown() only appends, so the first list is still the one just compared,
        // although the lock was free meanwhile.
        m_outputs.removeFirst();
        m_arrivals = snapshot.arrivals();
    }
    if (!outputs.isEmpty() || !files.isEmpty())
        notify(NewFiles);
}

void HotFolderWatch::addPending(const QStringList& files, const HotFolderSnapshot& snapshot)
{
    QHash<QString, HotFolderSnapshot::Stamp> stamps;
    // Read before locking, as it accesses the disk. A file without a readable stamp gets a zeroed
    // one, so awaitChange() still finds an entry for it.
    for (const QString& file : files)
        stamps[file] = HotFolderSnapshot::stampOf(file).value_or(HotFolderSnapshot::Stamp());
    const Lock lock(m_mutex);
    m_pendingFiles += files;
    m_arrivals = snapshot.arrivals();
    m_folder = snapshot.folder();
    m_place = snapshot.place();
    for (auto stamp = stamps.cbegin(); stamp != stamps.cend(); ++stamp)
        m_pendingStamps[stamp.key()] = *stamp;
}
