/*
 * Compares device numbers from stat to tell whether a folder is still on the disk where it was
 * first seen. Each OutputFolders object keeps such numbers by path, so remember() has to see a
 * folder before make() can notice a change. The mount points found on the way go into one table
 * behind a mutex, which the objects share, and which decides when a number differs or nothing is
 * known about a path.
 */
#include "app/convert/outputfolders.h"

#include <sys/stat.h>

#include <QDir>
#include <QFile>
#include <QMutex>
#include <QSet>
#include <QStorageInfo>
#include <algorithm>
#include <optional>

#include "libtvk/core/io/writefailure.h"

namespace {

// Empty if the folder is missing, cannot be reached, or is a plain file.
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
        const std::optional<dev_t> disk = diskOf(folder);
        QString mount = folder;
        // Climbs as long as the disk stays the same. With a share at /mnt/share, /mnt/share/a/b
        // leads to /mnt/share, because /mnt has another number.
        while (mount != "/" && diskOf(above(mount)) == disk)
            mount = above(mount);
        const QMutexLocker lock(&m_mutex);
        if (mount == "/" || !disk || m_mounts.value(mount).numbers.contains(*disk))
            return;
        Mount& known = m_mounts[mount];
        const QByteArray source = QStorageInfo(mount).device();
        // Another disk is mounted here now, so the numbers of the former one must not vouch for
        // it.
        if (known.source != source)
            known = {{}, source};
        known.numbers += *disk;
    }

    bool isLost(const QString& folder) const
    {
        const QMutexLocker lock(&m_mutex);
        return !mountOf(folder, isEmpty).isEmpty();
    }

    // Whether the folder's disk has come back after it was lost. Most get another number then.
    bool isBack(const QString& folder, dev_t oldNumber) const
    {
        const QMutexLocker lock(&m_mutex);
        const QString mount =
            mountOf(folder, [&](const QString& path) { return m_mounts[path].numbers.contains(oldNumber); });
        return !mount.isEmpty() && !isEmpty(mount) && QStorageInfo(mount).device() == m_mounts[mount].source;
    }

private:
    struct Mount {
        QSet<dev_t> numbers;  // that the disk has had
        QByteArray source;    // a device, or a server's address
    };

    static bool isEmpty(const QString& mount)
    {
        const std::optional<dev_t> disk = diskOf(mount);
        // Without its disk, a mount point is an ordinary folder with the device number of its
        // parent.
        return !disk || disk == diskOf(above(mount));
    }

    // The first one above the folder of which this is true, or an empty string.
    template <class Condition>
    QString mountOf(const QString& folder, Condition isTrue) const
    {
        // The added slash keeps /mnt/ab from counting as below /mnt/a.
        for (auto entry = m_mounts.keyBegin(); entry != m_mounts.keyEnd(); ++entry)
            if ((folder == *entry || folder.startsWith(*entry + '/')) && isTrue(*entry))
                return *entry;
        return {};
    }

    mutable QMutex m_mutex;
    QHash<QString, Mount> m_mounts;
} usedMounts;

}  // namespace

void OutputFolders::remember(const QString& folder)
{
    QString path = cleaned(folder);
    // With the share lost, stat would give the number of the disk below it, which would then pass
    // for the right one.
    if (m_disks.contains(path) || usedMounts.isLost(path))
        return;
    std::optional<dev_t> disk;
    // If this ends at a folder already noted, the disk stays empty and nothing is added, as make()
    // finds that entry by itself.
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
    // The nearest noted folder decides. If there is none up to the root, it is enough that no used
    // mount point above the path is lost.
    const bool isThere = m_disks.contains(known)
                             ? diskOf(known) == m_disks[known] || usedMounts.isBack(known, m_disks[known])
                             : !usedMounts.isLost(path);
    if (!isThere)
        return tvkCannotCreate;
    if (known != path && !QDir().mkpath(folder))
        return tvkWriteFailure(tvkCannotCreate);
    remember(path);
    return tvkOk;
}
