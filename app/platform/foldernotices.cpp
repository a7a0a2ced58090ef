#include "foldernotices.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <QFile>

FolderNotices::FolderNotices()
    : m_notices(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)), m_wakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC))
{
}

FolderNotices::~FolderNotices()
{
    close(m_notices);
    close(m_wakeUp);
}

int FolderNotices::watch(const QString& folder)
{
    const uint32_t changes = IN_CREATE | IN_DELETE | IN_MOVE;
    return qMax(0, inotify_add_watch(m_notices, QFile::encodeName(folder), changes | IN_ONLYDIR));
}

void FolderNotices::unwatch(int folder)
{
    inotify_rm_watch(m_notices, folder);
}

QSet<int> FolderNotices::wait(QDeadlineTimer deadline)
{
    pollfd files[] = {{m_notices, POLLIN, 0}, {m_wakeUp, POLLIN, 0}};
    poll(files, 2, int(deadline.remainingTime()));
    eventfd_t calls;
    eventfd_read(m_wakeUp, &calls);

    QSet<int> changed;
    alignas(inotify_event) char buffer[16384];
    for (ssize_t size; (size = read(m_notices, buffer, sizeof buffer)) > 0;) {
        for (ssize_t at = 0; at < size;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(buffer + at);
            if (!(event->mask & (IN_IGNORED | IN_UNMOUNT)))
                changed += event->mask & IN_Q_OVERFLOW ? allFolders : event->wd;
            at += sizeof *event + event->len;
        }
    }
    return changed;
}

void FolderNotices::wake()
{
    eventfd_write(m_wakeUp, 1);
}
