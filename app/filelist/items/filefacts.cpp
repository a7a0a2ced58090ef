/*
 * Gets the facts of a file in two steps: factsOfName() splits the path without the disk, then
 * readFacts() asks statx() about folder and name and overwrites everything else.
 */
#include "app/filelist/items/filefacts.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <QFile>
#include <QFileInfo>

#include "app/meta/path.h"

namespace {

qint64 milliseconds(const statx_timestamp& time)
{
    // Cuts off fractions: 2 s and 345678901 ns give 2345.
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
}

}  // namespace

FileFacts factsOfName(const QString& path)
{
    int end = path.size();
    // Stops at 1 to keep the root "/"; "/a/b//" becomes "/a/b".
    while (end > 1 && path[end - 1] == '/')
        --end;
    FileFacts facts;
    splitPath(path.left(end), &facts.folder, &facts.name);
    return facts;
}

void readFacts(FileFacts& facts)
{
    const QByteArray path = QFile::encodeName(facts.path());
    const unsigned wanted = STATX_BASIC_STATS | STATX_BTIME;
    struct statx found = {};
    bool& exists = facts.exists;
    // The first call sees the link itself, the second its target. A broken link thus ends with
    // isLink set and exists false.
    exists = !statx(AT_FDCWD, path, AT_SYMLINK_NOFOLLOW, wanted, &found);
    facts.isLink = exists && S_ISLNK(found.stx_mode);
    facts.target = facts.isLink ? QFileInfo(facts.path()).canonicalFilePath() : QString();
    if (facts.isLink)
        exists = !statx(AT_FDCWD, path, 0, wanted, &found);

    facts.isRead = true;
    facts.isFolder = exists && S_ISDIR(found.stx_mode);
    facts.isFile = exists && S_ISREG(found.stx_mode);
    facts.size = exists ? qint64(found.stx_size) : 0;
    facts.read = exists ? milliseconds(found.stx_atime) : 0;
    facts.modified = exists ? milliseconds(found.stx_mtime) : 0;
    // Not every file system records the birth time; the time of the last status change stands in
    // for it.
    const bool knowsBirth = found.stx_mask & STATX_BTIME;
    facts.created = exists ? milliseconds(knowsBirth ? found.stx_btime : found.stx_ctime) : 0;
}
