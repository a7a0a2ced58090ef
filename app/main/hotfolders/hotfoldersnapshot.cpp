#include "app/main/hotfolders/hotfoldersnapshot.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <QCollator>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <algorithm>
#include <cerrno>
#include <optional>
#include <utility>

#include "app/core/files/fileidentity.h"
#include "app/core/files/fileroads.h"
#include "app/meta/path.h"
#include "app/platform/sharedvolume.h"
#include "app/platform/volumename.h"
#include "libtvk/core/io/heldpath.h"

namespace {

qint64 birthOf(int openFolder)
{
    struct statx facts = {};
    if (statx(openFolder, "", AT_EMPTY_PATH, STATX_BTIME, &facts) || !(facts.stx_mask & STATX_BTIME))
        return 0;
    return facts.stx_btime.tv_sec * 1000000000LL + facts.stx_btime.tv_nsec;
}

// Returns nothing if the drive fails. An empty listing would make every file look new when it is back.
std::optional<HotFolderSnapshot::Listing> listFolder(const QString& path)
{
    const QByteArray folder = QFile::encodeName(withSlash(path));
    DIR* const open = opendir(folder);
    if (!open)
        return {};
    HotFolderSnapshot::Listing listing;
    listing.place = withSlash(QFileInfo(QString("/proc/self/fd/%1").arg(dirfd(open))).canonicalFilePath());
    listing.disk = volumeName(dirfd(open));
    listing.birth = birthOf(dirfd(open));
    while (const dirent* const entry = (errno = 0, readdir(open))) {
        if (entry->d_name[0] == '.')
            continue;
        int type = entry->d_type;
        struct stat facts;
        if (type == DT_UNKNOWN && !lstat(folder + entry->d_name, &facts))
            type = IFTODT(facts.st_mode);
        const QString name = QFile::decodeName(entry->d_name);
        if (type == DT_DIR)  // a linked folder is somebody's elsewhere, and its pictures were not put here
            listing.subFolders += name;
        else if (type == DT_REG ||
                 (type == DT_LNK && !stat(folder + entry->d_name, &facts) && S_ISREG(facts.st_mode)))
            listing.files += name;
    }
    const bool isWhole = !errno;
    closedir(open);
    return isWhole ? std::optional(listing) : std::nullopt;
}

QPair<quint64, quint64> idOf(const QString& folder)
{
    struct stat facts = {};
    stat(QFile::encodeName(folder), &facts);
    return {facts.st_dev, facts.st_ino};
}

// A disk that ignores case may list a file otherwise than it was written.
class KnownSpellings {
public:
    KnownSpellings(const QString& folder, const QSet<QString>& names) : m_folder(folder), m_names(names) {}

    // The name itself unless the file is known by another.
    QString of(const QString& name)
    {
        if (m_spellings.isEmpty()) {
            for (const QString& known : m_names)
                m_spellings[m_identity.of(m_folder + known)] = known;
        }
        return m_spellings.value(m_identity.of(m_folder + name), name);
    }

private:
    const QString m_folder;
    const QSet<QString>& m_names;
    FileIdentity m_identity;
    QHash<QString, QString> m_spellings;
};

}  // namespace

// Some copy tools preallocate the file and keep its mtime fixed; the ctime still changes with every write.
std::optional<HotFolderSnapshot::Stamp> HotFolderSnapshot::stampOf(const QString& file)
{
    struct stat facts;
    if (stat(QFile::encodeName(file), &facts))
        return {};
    return {{facts.st_size, facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec, facts.st_ctim.tv_sec,
             facts.st_ctim.tv_nsec}};
}

bool FolderClaims::claim(const QString& canonicalPath)
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    const bool isFree = !canonicalPath.isEmpty() && !m_claimed.contains(canonicalPath);
    m_claimed += canonicalPath;
    return isFree;
}

void FolderClaims::release(const QString& canonicalPath)
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    m_claimed -= canonicalPath;
}

HotFolderSnapshot::HotFolderSnapshot(const HotFolder& folder, const QStringList& extensions,
                                     FolderNotices& notices, FolderClaims& claims)
    : m_top(withSlash(folder.path)),
      m_isRecursive(folder.isRecursive),
      m_waiting(folder.waiting.begin(), folder.waiting.end()),
      m_extensions(extensions),
      m_notices(notices),
      m_claims(claims)
{
    m_folders[m_top] = {};
    scan({FolderNotices::allFolders});
}

QSet<QString> HotFolderSnapshot::scan(const QSet<int>& changed)
{
    m_look.start();
    QSet<QString> gone;
    // The top folder comes first, and adds and removes the others.
    for (auto& [path, folder] : m_folders) {
        if (!folder.watch || changed.contains(folder.watch) || changed.contains(FolderNotices::allFolders))
            scanFolder(path, folder, gone);
    }
    return gone;
}

// Returns nothing if the drive fails, or if somebody else's link has taken the folder's place.
std::optional<HotFolderSnapshot::Listing> HotFolderSnapshot::list(const QString& path) const
{
    const bool isTop = path == m_top;
    const QString place = isTop ? path : m_place + path.mid(m_top.size());
    const HeldPath held(QFile::encodeName(place + "file").toStdString(),
                        isTop ? HeldPath::FollowAll : HeldPath::FollowNone);
    if (held.isValid())
        return listFolder(held.folderPath().c_str());
    // The user may have chosen a path that leads through other people's links.
    const std::optional<Listing> listing = isTop ? listFolder(path) : std::nullopt;
    return listing && (m_place.isEmpty() || listing->place == m_place) ? listing : std::nullopt;
}

void HotFolderSnapshot::scanFolder(const QString& path, Folder& folder, QSet<QString>& gone)
{
    // Watch before listing, so that no file arrives unnoticed in between.
    const int oldWatch = std::exchange(folder.watch, m_notices.watch(path));
    const std::optional<Listing> listing = list(path);
    if (!listing)
        return;
    folder.id = idOf(path);
    if (path == m_top) {
        m_isShared = isSharedVolume(path);
        const bool isFirst = m_place.isEmpty();
        m_place = listing->place;
        if (isFirst)
            folder.claim = m_claims.claim(m_place) ? m_place : QString();
    }
    const quint64 device = folder.id.first;
    const QString mount = QString("%1 %2").arg(device).arg(m_notices.timesGone(device));
    const QString disk = listing->disk.isEmpty() ? mount : listing->disk;
    if (disk != folder.disk) {
        changeDisk(path, folder, disk);
    } else if (oldWatch != folder.watch) {
        if (path == m_top)
            m_notices.unwatch(oldWatch);  // it followed the folder that was moved away
        // Some disks tell another date when they are back, and some servers at any time.
        const bool isComparable = mount == folder.mount && !m_isShared;
        if (isComparable && folder.birth && listing->birth && listing->birth != folder.birth)
            changeFolder(path, folder, listing->birth, gone);
    }
    folder.birth = listing->birth;
    folder.mount = mount;

    QSet<QString> present;
    for (const QString& name : listing->files) {
        if (folder.claim.isEmpty() || !isAccepted(name))
            continue;
        const bool isWaiting = m_waiting.remove(path + name);
        if (!folder.known.remove(name) && (folder.isListed || isWaiting)) {
            const std::optional<Stamp> stamp = stampOf(path + name);
            if (!stamp)
                continue;
            addArrival(path + name, *stamp);
        }
        present += name;
    }
    lose(path, folder.known, gone);
    folder.known = present;

    if (path == m_top && m_isRecursive)
        scanSubFolders(listing->subFolders, folder.isListed, gone);
    folder.isListed = true;
}

void HotFolderSnapshot::changeDisk(const QString& path, Folder& folder, const QString& disk)
{
    folder.isListed = folder.knownAway.count(disk);
    exchangeKnown(path, folder, folder.disk, disk);
    folder.disk = disk;
}

// Another folder has the path now, as when somebody puts a full one aside. Its files can have the same names.
void HotFolderSnapshot::changeFolder(const QString& path, Folder& folder, qint64 birth, QSet<QString>& gone)
{
    const QSet<QString> names = folder.known;
    const auto key = [&](qint64 made) { return folder.disk + QString(" %1").arg(made); };
    exchangeKnown(path, folder, key(folder.birth), key(birth));
    lose(path, names, gone);
}

void HotFolderSnapshot::exchangeKnown(const QString& path, Folder& folder, const QString& last,
                                      const QString& next)
{
    // What has arrived there and was not taken arrives again with it.
    QSet<QString> waiting;
    for (const std::vector<Seen>* const files : {&m_arrivals, &m_broken}) {
        for (const Seen& file : *files) {
            if (file.path.startsWith(path))
                waiting += file.path;
        }
    }
    for (const QString& file : qAsConst(waiting))
        forgetName(file);
    dropArrivals(waiting);

    folder.knownAway[last] = folder.known;
    folder.known = folder.knownAway[next];
    folder.knownAway.erase(next);
}

void HotFolderSnapshot::lose(const QString& folder, const QSet<QString>& names, QSet<QString>& gone)
{
    QSet<QString> paths;
    for (const QString& name : names)
        paths += folder + name;
    dropArrivals(paths);
    gone += paths;
}

void HotFolderSnapshot::scanSubFolders(const QStringList& names, bool areNew, QSet<QString>& gone)
{
    const QString& disk = m_folders.at(m_top).disk;
    QSet<QString> paths = {m_top};
    for (const QString& name : names)
        paths += m_top + name + '/';

    for (auto entry = m_folders.begin(); entry != m_folders.end();) {
        auto& [path, folder] = *entry;
        if (paths.remove(path)) {
            if (path != m_top && folder.watch != m_notices.watch(path))
                folder.watch = 0;  // the folder was removed and created again
            ++entry;
            continue;
        }
        if (folder.disk == disk) {
            m_notices.unwatch(folder.watch);
            lose(path, folder.known, gone);
        }
        folder.watch = 0;
        m_foldersAway.insert(*entry);
        entry = m_folders.erase(entry);
    }

    for (const QString& path : qAsConst(paths)) {
        if (auto known = m_foldersAway.extract(path)) {
            m_folders.insert(std::move(known));
            continue;
        }
        const QString canonical = withSlash(QFileInfo(path).canonicalFilePath());
        if (m_claims.claim(canonical))
            m_folders[path] = {canonical, 0, {}, areNew, {}, disk, {}, 0, {}};
    }
    // What is not there although its disk is was removed, perhaps while the disk was away. But a folder for a
    // stick goes whenever the stick does, and both come again.
    for (auto entry = m_foldersAway.begin(); entry != m_foldersAway.end();) {
        Folder& folder = entry->second;
        if (folder.disk == disk)
            folder.known.clear();
        if (folder.disk == disk && folder.knownAway.empty()) {
            m_claims.release(folder.claim);
            entry = m_foldersAway.erase(entry);
        } else {
            ++entry;
        }
    }
}

bool HotFolderSnapshot::isAccepted(const QString& name) const
{
    const int dot = name.lastIndexOf('.');
    return m_extensions.isEmpty() || (dot >= 0 && m_extensions.contains(name.mid(dot + 1).toLower()));
}

QSet<QString> HotFolderSnapshot::forget(const QVector<FolderNotices::Entry>& removed)
{
    QSet<QString> gone;
    for (const auto& [watch, name] : removed) {
        for (auto& [path, folder] : m_folders) {
            if (folder.watch == watch && folder.known.remove(name))
                gone += path + name;
        }
    }
    dropArrivals(gone);
    return gone;
}

// Browsers and copiers reserve the name with an empty file, long before the picture is there.
bool HotFolderSnapshot::isUnfinished(const Seen& arrival) const
{
    const auto& [path, folder] = *m_folders.find(folderOf(arrival.path));
    return !arrival.stamp[0] || m_notices.isBeingWritten({folder.watch, arrival.path.mid(path.size())});
}

// What one look finds has rested for the same time, whatever the order.
void HotFolderSnapshot::addArrival(const QString& path, const Stamp& stamp)
{
    m_arrivals.push_back({path, stamp, m_look});
}

QStringList HotFolderSnapshot::arrivals() const
{
    QStringList paths;
    for (const Seen& arrival : m_arrivals)
        paths += arrival.path;
    return paths;
}

qint64 HotFolderSnapshot::millisecondsToRest(qint64 rest) const
{
    qint64 longest = -1;
    for (const Seen& arrival : m_arrivals)
        longest = std::max(longest, arrival.unchanged.elapsed());
    return longest < 0 ? -1 : std::max<qint64>(0, rest - longest);
}

QStringList HotFolderSnapshot::takeResting(qint64 rest)
{
    m_look.start();
    QStringList resting;
    std::vector<Seen> others;
    for (Seen& arrival : m_arrivals) {
        const std::optional<Stamp> stamp = stampOf(arrival.path);
        // A link may have taken the place of its folder, which is watched no more.
        if (!stamp || !m_folders.count(folderOf(arrival.path))) {
            forgetName(arrival.path);
            continue;
        }
        const bool hasChanged = *stamp != arrival.stamp;
        const bool hasRested = !hasChanged && arrival.unchanged.msecsTo(m_look) >= rest;
        if (hasRested && !isUnfinished(arrival)) {
            resting += arrival.path;
            continue;
        }
        arrival.stamp = *stamp;
        if (hasChanged || hasRested)
            arrival.unchanged = m_look;
        others.push_back(arrival);
    }
    m_arrivals = std::move(others);
    // The file system lists them in any order, but outputs may get numbers.
    QCollator collator;
    collator.setNumericMode(true);
    std::sort(resting.begin(), resting.end(), collator);
    return resting;
}

// For the next scan to find when it comes again.
void HotFolderSnapshot::forgetName(const QString& path)
{
    const QString folder = folderOf(path);
    for (QSet<QString>* const known : knownIn(folder))
        *known -= path.mid(folder.size());
}

// The known names there, also those of disks that are away: a run tells late what became of its files.
std::vector<QSet<QString>*> HotFolderSnapshot::knownIn(const QString& folder)
{
    std::vector<QSet<QString>*> all;
    for (auto* const folders : {&m_folders, &m_foldersAway}) {
        const auto entry = folders->find(folder);
        if (entry == folders->end())
            continue;
        all.push_back(&entry->second.known);
        for (auto& [disk, names] : entry->second.knownAway)
            all.push_back(&names);
    }
    return all;
}

void HotFolderSnapshot::awaitChange(const std::vector<Seen>& files)
{
    m_broken.insert(m_broken.end(), files.begin(), files.end());
    lookAtBroken();
}

void HotFolderSnapshot::lookAtBroken()
{
    m_look.start();
    std::vector<Seen> others;
    for (const Seen& file : m_broken) {
        const std::optional<Stamp> stamp = stampOf(file.path);
        if (!stamp)
            forgetName(file.path);
        else if (*stamp != file.stamp)
            addArrival(file.path, *stamp);
        else
            others.push_back(file);
    }
    m_broken = std::move(others);
}

// The watched folder that these outputs are in, perhaps by another road.
QString HotFolderSnapshot::findOutputFolder(const QString& folder, const QStringList& names)
{
    const FolderId id = idOf(folder + '.');
    const auto isWatched = [](const Folder& entry) {
        return !entry.claim.isEmpty() && entry.id != FolderId();
    };
    for (const auto& [path, entry] : m_folders)
        if (isWatched(entry) && entry.id == id)
            return path;
    const auto present = std::find_if(names.begin(), names.end(),
                                      [&](const QString& name) { return QFileInfo::exists(folder + name); });
    if (present == names.end())
        return {};
    FileRoads roads;
    const FileRoads::File output = roads.file(folder + *present, FileRoads::looksOf(folder + *present));
    for (const auto& [path, entry] : m_folders)
        if (isWatched(entry) && FileRoads::looksOf(path + *present) == output.looks &&
            roads.areOne(output, roads.file(path + *present, output.looks)).value_or(true))
            return path;
    return {};
}

QSet<QString> HotFolderSnapshot::markKnown(const QStringList& files)
{
    QHash<QString, QStringList> namesInFolder;
    for (const QString& file : files) {
        const QString folder = folderOf(file), name = file.mid(folder.size());
        namesInFolder[folder] += name;
        if (!QFile::exists(file)) {  // it may be away with its disk
            for (QSet<QString>* const known : knownIn(folder))
                *known += name;
        }
    }
    QSet<QString> paths;
    for (auto names = namesInFolder.cbegin(); names != namesInFolder.cend(); ++names) {
        const QString path = findOutputFolder(names.key(), *names);
        if (path.isEmpty())
            continue;
        QSet<QString>& known = m_folders[path].known;
        KnownSpellings spellings(path, known);
        for (const QString& name : *names) {
            const QString listed = known.contains(name) || !isAccepted(name) ? name : spellings.of(name);
            known += listed;
            paths += path + listed;
        }
    }
    dropArrivals(paths);
    return paths;
}

void HotFolderSnapshot::dropArrivals(const QSet<QString>& paths)
{
    if (paths.isEmpty())
        return;
    const auto isDropped = [&](const Seen& file) { return paths.contains(file.path); };
    for (std::vector<Seen>* const files : {&m_arrivals, &m_broken})
        files->erase(std::remove_if(files->begin(), files->end(), isDropped), files->end());
}
