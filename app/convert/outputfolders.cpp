#include "app/convert/outputfolders.h"

#include <sys/stat.h>

#include <QDir>
#include <QFile>
#include <optional>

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

}  // namespace

void OutputFolders::remember(const QString& folder)
{
    QString path = cleaned(folder);
    std::optional<dev_t> disk;
    while (!m_disks.contains(path) && !(disk = diskOf(path)) && path != "/")
        path = above(path);
    if (disk)
        m_disks[path] = *disk;
}

bool OutputFolders::make(const QString& folder)
{
    const QString path = cleaned(folder);
    QString known = path;
    while (!m_disks.contains(known) && known != "/")
        known = above(known);
    if (m_disks.contains(known) && diskOf(known) != m_disks[known])
        return false;
    if (known != path && !QDir().mkpath(folder))
        return false;
    remember(path);
    return true;
}
