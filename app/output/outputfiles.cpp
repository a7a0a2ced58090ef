#include "app/output/outputfiles.h"

#include <QDir>

void listFilesRecursive(QStringList* files, const QString& folder, bool recursive)
{
    const QDir dir(folder);
    const QDir::Filters filters = QDir::Hidden | QDir::NoSymLinks | QDir::NoDotAndDotDot;
    for (const QString& name : dir.entryList(filters | QDir::Files, QDir::Name))
        files->append(folder + name);
    if (!recursive)
        return;
    for (const QString& name : dir.entryList(filters | QDir::Dirs, QDir::Name))
        listFilesRecursive(files, folder + name + '/', true);
}

bool removeDirectory(const QString& folder)
{
    // Qt treats an empty path as the current folder.
    return !folder.isEmpty() && QDir(folder).removeRecursively();
}
