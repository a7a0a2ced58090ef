/*
 * Creates a temporary folder and puts a locked marker folder inside it. The lock is held as long
 * as the object lives; keep() removes the marker, and removeAbandoned() asks tvkIsAbandoned()
 * about the marker of each matching folder before deleting it.
 */
#include "app/output/waitingfolder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QFile>

#include "libtvk/core/io/files.h"

namespace {

const char everyPrefix[] = "Pexolt_", markName[] = "/.unfinished";

QString place()
{
    return QDir(QFile::decodeName(tvkTemporaryPlace().c_str())).absolutePath() + '/';
}

}  // namespace

// The members depend on each other in the order of their declaration. If the folder or its marker
// cannot be made, the lock stays -1 and isValid() is false. The prefix must begin with
// everyPrefix, or removeAbandoned() will not find the folder.
WaitingFolder::WaitingFolder(const char* prefix)
    : m_folder(place() + prefix + "XXXXXX"),
      m_mark(QFile::encodeName(m_folder.path()) + markName),
      m_lock(m_folder.isValid() && !mkdir(m_mark, S_IRWXU) ? tvkLockFolder(m_mark.toStdString()) : -1)
{
}

WaitingFolder::~WaitingFolder()
{
    if (m_lock >= 0)
        close(m_lock);
}

void WaitingFolder::keep()
{
    m_folder.setAutoRemove(false);
    rmdir(m_mark);
}

void WaitingFolder::removeAbandoned()
{
    const QDir::Filters ownFolders = QDir::Dirs | QDir::NoSymLinks | QDir::Writable;
    for (const QFileInfo& folder : QDir(place()).entryInfoList({everyPrefix + QString('*')}, ownFolders)) {
        if (tvkIsAbandoned((QFile::encodeName(folder.filePath()) + markName).toStdString()))
            QDir(folder.filePath()).removeRecursively();
    }
}
