/*
 * Collects inotify events for one waiting thread. wait() sleeps on three descriptors: the notices,
 * a wake-up counter and the kernel's mount list. It then passes the queued events to take(), which
 * sorts them into changed folders and removed names, and remembers unfinished writes between
 * calls. The tables have no lock, so watch() and isBeingWritten() must not run during a wait() in
 * another thread.
 */
#include "app/platform/foldernotices.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>

namespace {

const uint32_t folderChanges = IN_CREATE | IN_DELETE | IN_MOVE | IN_DELETE_SELF | IN_MOVE_SELF;

// A write counts as unfinished for this long: some programs never close a file, and setting its date can look
// like a write without a close.
const std::chrono::minutes longestPause(10);

}  // namespace

FolderNotices::FolderNotices()
    : m_notices(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)),
      m_wakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)),
      m_mounts(open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC))
{
}

FolderNotices::~FolderNotices()
{
    close(m_notices);
    close(m_wakeUp);
    close(m_mounts);
}

int FolderNotices::watch(const QString& folder)
{
    // Writes are watched for the sake of isBeingWritten() and are not part of folderChanges.
    const uint32_t wanted = folderChanges | IN_MODIFY | IN_CLOSE_WRITE | IN_EXCL_UNLINK | IN_ONLYDIR;
    const int watch = inotify_add_watch(m_notices, QFile::encodeName(folder), wanted);
    struct stat facts;
    if (watch < 0 || stat(QFile::encodeName(folder), &facts))
        return 0;
    m_devices[watch] = facts.st_dev;
    return watch;
}

void FolderNotices::unwatch(int folder)
{
    // The kernel answers with IN_IGNORED, at which take() forgets the device.
    inotify_rm_watch(m_notices, folder);
}

FolderNotices::Changes FolderNotices::wait(QDeadlineTimer deadline)
{
    pollfd files[] = {{m_notices, POLLIN, 0}, {m_wakeUp, POLLIN, 0}, {m_mounts, POLLPRI, 0}};
    // A deadline that never expires gives -1, which poll() takes as no limit.
    poll(files, 3, int(deadline.remainingTime()));
    eventfd_t calls;
    // Resets the counter, so several earlier calls of wake() end just one wait. Without a call
    // this fails at once, as the descriptor does not block.
    eventfd_read(m_wakeUp, &calls);

    Changes changes;
    if (files[2].revents & POLLPRI)
        changes.folders += allFolders;
    alignas(inotify_event) char buffer[16384];
    for (ssize_t size; (size = read(m_notices, buffer, sizeof buffer)) > 0;) {
        for (ssize_t at = 0; at < size;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(buffer + at);
            take(*event, changes);
            at += sizeof *event + event->len;
        }
    }
    return changes;
}

void FolderNotices::take(const inotify_event& event, Changes& changes)
{
    if (event.mask & IN_Q_OVERFLOW)
        changes.folders += allFolders;
    // The device is still known here, because the IN_IGNORED that erases it comes after the
    // unmount.
    if (event.mask & IN_UNMOUNT)
        ++m_timesGone[m_devices.value(event.wd)];
    if (event.mask & IN_IGNORED)
        m_devices.remove(event.wd);
    if (event.mask & folderChanges)
        changes.folders += event.wd;
    // Events without a name concern the watched folder itself.
    if (!event.len || event.mask & IN_ISDIR)
        return;

    const Entry file(event.wd, QFile::decodeName(event.name));
    // Each write restarts the ten minutes, and a close, creation, deletion or move ends them.
    if (event.mask & IN_MODIFY)
        m_written[file] = QDeadlineTimer(longestPause);
    else
        m_written.remove(file);

    // A rename within a folder arrives as two events with the same cookie, and the second
    // withdraws the removal. A deletion has cookie 0, so it is not taken for half of a move.
    if (event.mask & (IN_DELETE | IN_MOVED_FROM)) {
        changes.removed += file;
        m_lastMove = event.cookie;
    } else if (event.mask & IN_MOVED_TO && event.cookie == m_lastMove && !changes.removed.isEmpty() &&
               changes.removed.last().first == event.wd) {
        changes.removed.removeLast();  // only renamed, as editors do before replacing a file
    }
}

bool FolderNotices::isBeingWritten(const Entry& file) const
{
    // An unknown file gets a default timer, which has already expired.
    return !m_written.value(file).hasExpired();
}

void FolderNotices::wake()
{
    eventfd_write(m_wakeUp, 1);
}
