#include "app/core/files/fileroads.h"

#include <sys/stat.h>

#include <QDir>
#include <QFile>
#include <QStorageInfo>
#include <algorithm>

#include "app/core/files/fileidentity.h"
#include "app/meta/path.h"
#include "app/platform/sharedvolume.h"

namespace {

// Two roads to a folder have the same names from it up to where one of the mounts begins. This spares a look
// at each pair of folders when all of them hold files of one name.
bool mayBeOneFolder(const FileRoads::Folder& a, const FileRoads::Folder& b)
{
    const int common = std::min(a.namesInMount.size(), b.namesInMount.size());
    return std::equal(a.namesInMount.begin(), a.namesInMount.begin() + common, b.namesInMount.begin());
}

bool lookAlike(const FileRoads::File& a, const FileRoads::File& b)
{
    if (a.isMissing || b.isMissing)
        return false;
    const auto looks = [](const FileRoads::File& file) {
        return file.looks ? file.looks : FileRoads::looksOf(file.path);
    };
    const std::optional<FileRoads::Looks> first = looks(a);
    return first && first == looks(b);
}

// Tells different files apart where nothing is known about their folders. Reading shows them as they are now.
bool beginAlike(const QString& path, const QString& other)
{
    const qint64 enough = 1 << 16;
    QFile a(path), b(other);
    return !a.open(QIODevice::ReadOnly) || !b.open(QIODevice::ReadOnly) || a.read(enough) == b.read(enough);
}

}  // namespace

FileRoads::Folder::Folder(const QString& path) : path(path), isShared(isSharedVolume(path))
{
    struct stat facts;
    if (!stat(QFile::encodeName(path), &facts))
        id = Id(facts.st_dev, facts.st_ino);
    const QString canonical = QDir(path).canonicalPath();
    const QString inMount = canonical.mid(QStorageInfo(canonical).rootPath().size());
    namesInMount = withoutCase(inMount).split('/', Qt::SkipEmptyParts).mid(1);
    std::reverse(namesInMount.begin(), namesInMount.end());
}

std::optional<FileRoads::Looks> FileRoads::looksOf(const QString& path)
{
    struct stat facts;
    if (stat(QFile::encodeName(path), &facts))
        return {};
    return Looks(facts.st_size, facts.st_mtim.tv_sec);
}

FileRoads::File FileRoads::file(const QString& path, const std::optional<Looks>& looks)
{
    const QString folder = folderOf(path);
    return {path, &m_folders.try_emplace(folder, folder).first->second, looks};
}

std::optional<bool> FileRoads::areOne(const File& a, const File& b)
{
    const Folder &first = *a.folder, &second = *b.folder;
    if (first.id && first.id == second.id)
        return true;
    // A disk gives each folder a number of its own. But a file manager shows all servers in one mount, and
    // one server by each of its names.
    if (first.id && second.id && first.id->first == second.id->first && !first.isShared)
        return false;
    if (!mayBeOneFolder(first, second) && !lookAlike(a, b))
        return false;
    const std::optional<bool> isOne = areOneFolder(first, second);
    return isOne || beginAlike(a.path, b.path) ? isOne : false;
}

std::optional<bool> FileRoads::areOneFolder(const Folder& a, const Folder& b)
{
    const auto [known, isNew] = m_areOneFolder.try_emplace(std::minmax(&a, &b));
    if (isNew)
        known->second = isOneFolder(a.path, b.path);
    return known->second;
}
