#include "app/platform/trash.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>

namespace {

// If the user's data folder is missing, Qt moves the file below the current directory and reports success.
bool moveToTrash(const QString& path)
{
    if (!QDir().mkpath(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)))
        return false;
    QString inTrash;
    if (!QFile::moveToTrash(path, &inTrash))
        return false;
    if (QDir::isAbsolutePath(inTrash))
        return true;
    QFile::rename(inTrash, path);
    return false;
}

}  // namespace

bool RemoveFileOrRecycle(const QString& path, bool toRecycleBin, QWidget*)
{
    return toRecycleBin ? moveToTrash(path) : QFile::remove(path);
}
