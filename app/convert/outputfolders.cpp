#include "app/convert/outputfolders.h"

#include <sys/stat.h>

#include <QDir>
#include <QFile>
#include <QMutex>
#include <QSet>
#include <algorithm>
#include <optional>

#include "libtvk/core/io/writefailure.h"

namespace {

std::optional<dev_t> diskOf(const QString& folder)
{
    struct stat facts;
    if (stat(QFile::encodeName(folder) + "/.", &facts))  // the dot has automatic mounts done
        return {};
    return facts.st_dev;
}

QString above(const QString& folder)
{
    return folder.left(std::max(folder.lastIndexOf('/'), 1));
}

QString cleaned(const QString& folder)
{
    return QDir::cleanPath(QDir().absoluteFilePath(folder));
}

// The mount points below which runs of this program have found their folders.
class UsedMounts {
public:
    void add(const QString& folder)
    {
        QString mount = folder;
        while (mount != "/" && diskOf(above(mount)) == diskOf(folder))
            mount = above(mount);
        const QMutexLocker lock(&m_mutex);
        if (mount != "/")
            m_mounts += mount;
    }

    bool isLost(const QString& folder) const
    {
        const QMutexLocker lock(&m_mutex);
        return std::any_of(m_mounts.begin(), m_mounts.end(), [&](const QString& mount) {
            if (folder != mount && !folder.startsWith(mount + '/'))
                return false;
            const std::optional<dev_t> disk = diskOf(mount);
            return !disk || disk == diskOf(above(mount));
        });
    }

private:
    mutable QMutex m_mutex;
    QSet<QString> m_mounts;
} usedMounts;

}  // namespace

void OutputFolders::remember(const QString& folder)
{
    QString path = cleaned(folder);
    if (m_disks.contains(path) || usedMounts.isLost(path))
        return;
    std::optional<dev_t> disk;
    while (!m_disks.contains(path) && !(disk = diskOf(path)) && path != "/")
        path = above(path);
    if (disk) {
        m_disks[path] = *disk;
        usedMounts.add(path);
    }
}

short OutputFolders::make(const QString& folder)
{
    const QString path = cleaned(folder);
    QString known = path;
    while (!m_disks.contains(known) && known != "/")
        known = above(known);
    if (m_disks.contains(known) ? diskOf(known) != m_disks[known] : usedMounts.isLost(path))
        return tvkCannotCreate;
    if (known != path && !QDir().mkpath(folder))
        return tvkWriteFailure(tvkCannotCreate);
    remember(path);
    return tvkOk;
}
