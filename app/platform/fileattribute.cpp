/*
 * Reads a file's status once, and later writes its times and permission bits to that file or to
 * another. The constructor keeps the original mode even when it makes the file writable, so that
 * copyTo() can restore it. setModifiedDate() changes only the time to be written, not the one that
 * hasChanged() compares.
 */
#include "app/platform/fileattribute.h"

#include <fcntl.h>

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <cerrno>
#include <cstdio>

namespace {

const mode_t permissionBits = 0777;

}  // namespace

MyFileAttribute::MyFileAttribute(const QString& path, bool toRewrite) : m_path(path)
{
    const QByteArray name = QFile::encodeName(path);
    if (stat(name, &m_status)) {
        printf("MyFileAttribute ERROR %d \n", errno);
        return;
    }
    m_isOk = true;
    m_isReadOnly = !QFileInfo(path).isWritable();
    m_times[0] = m_status.st_atim;
    m_times[1] = m_status.st_mtim;
    // A mode of 0444 becomes 0644 on disk, while m_status keeps 0444.
    if (toRewrite && m_isReadOnly)
        chmod(name, (m_status.st_mode & permissionBits) | S_IWUSR);
}

bool MyFileAttribute::isReadOnly() const
{
    return m_isReadOnly;
}

bool MyFileAttribute::hasChanged() const
{
    struct stat now;
    // A file whose status can't be read, such as a deleted one, counts as unchanged.
    return !stat(QFile::encodeName(m_path), &now) &&
           (now.st_size != m_status.st_size || now.st_mtim.tv_sec != m_status.st_mtim.tv_sec ||
            now.st_mtim.tv_nsec != m_status.st_mtim.tv_nsec);
}

void MyFileAttribute::setModifiedDate(const QDateTime& date)
{
    const qint64 milliseconds = date.toMSecsSinceEpoch();
    const qint64 seconds = date.toSecsSinceEpoch();
    // 1500 ms become 1 s and 500000000 ns.
    m_times[1] = {time_t(seconds), long(milliseconds - seconds * 1000) * 1000000};
}

void MyFileAttribute::copyTo(const QString& target, unsigned parts) const
{
    if (!m_isOk)
        return;
    const QByteArray name = QFile::encodeName(target);
    if (parts & (Times | AllTimes))
        utimensat(AT_FDCWD, name, m_times, 0);
    if (parts & Attributes)
        chmod(name, m_status.st_mode & permissionBits);
}
