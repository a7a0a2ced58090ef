#include "app/core/files/sidecarnames.h"

#include <dirent.h>
#include <sys/stat.h>

#include <QFileInfo>
#include <QHash>
#include <QSet>
#include <chrono>
#include <cstring>
#include <memory>
#include <mutex>

#include "app/meta/path.h"

namespace {

using Clock = std::chrono::steady_clock;

const char ending[] = ".xmp";
const int endingSize = sizeof ending - 1;
const int mostFolders = 256;
// A run that writes into its source folder changes it with every picture. To bound the cost, a listing is
// reused for this many times as long as it took.
const int pausePerListing = 50;

// The sidecars of a folder. Listing it for each of its pictures would take quadratic time.
class FolderSidecars {
public:
    void update(const QByteArray& folder, SidecarSearch search)
    {
        const Clock::time_point start = Clock::now();
        struct stat facts;
        if ((search == SidecarSearch::Quick && start < m_nextListing) || stat(folder, &facts))
            return;
        const auto stamp = std::pair(facts.st_ctim.tv_sec, facts.st_ctim.tv_nsec);
        if (stamp == m_stamp)
            return;
        // Timestamps are coarse: a folder that has just changed can change again with the same mtime.
        m_stamp = std::abs(time(nullptr) - stamp.first) > 2 ? stamp : Stamp();
        const int count = list(folder);
        m_nextListing = count < fewNames ? start : start + (Clock::now() - start) * pausePerListing;
    }

    // If both a.jpg and A.jpg exist, a.xmp belongs only to the first.
    QString find(const QString& stem) const
    {
        for (const Sidecar& sidecar : m_sidecars.value(stem.toCaseFolded()))
            if (!sidecar.isClaimed || sidecar.name.chopped(endingSize) == stem)
                return sidecar.name;
        return {};
    }

    std::mutex guard;

private:
    using Stamp = std::pair<time_t, long>;
    struct Sidecar {
        QString name;
        bool isClaimed;  // by a file whose name fits exactly
    };
    static const int fewNames = 32;

    int list(const QByteArray& folder)
    {
        QByteArrayList sidecars, others;
        if (DIR* const entries = opendir(folder)) {
            while (const dirent* const entry = readdir(entries)) {
                const char* const dot = strrchr(entry->d_name, '.');
                (dot && !qstricmp(dot, ending) ? sidecars : others).append(entry->d_name);
            }
            closedir(entries);
        }
        m_sidecars.clear();
        QSet<QByteArray> stems;
        for (int i = 0; !sidecars.isEmpty() && i < others.size(); ++i)
            stems << others[i] << others[i].left(others[i].lastIndexOf('.'));
        std::sort(sidecars.begin(), sidecars.end());
        for (const QByteArray& stored : qAsConst(sidecars)) {
            const QString name = QFile::decodeName(stored);
            m_sidecars[name.chopped(endingSize).toCaseFolded()].append(
                {name, stems.contains(stored.chopped(endingSize))});
        }
        return sidecars.size() + others.size();
    }

    QHash<QString, QVector<Sidecar>> m_sidecars;  // keyed by case-folded name without the extension
    Stamp m_stamp;
    Clock::time_point m_nextListing;
};

// Each folder has its own lock, so that a hanging disk does not block the others.
std::shared_ptr<FolderSidecars> sidecarsOf(const QString& folder)
{
    static std::mutex guard;
    static QHash<QString, std::shared_ptr<FolderSidecars>> folders;
    const std::lock_guard<std::mutex> lock(guard);
    if (!folders.contains(folder)) {
        if (folders.size() == mostFolders)
            folders.erase(folders.begin());
        folders.insert(folder, std::make_shared<FolderSidecars>());
    }
    return folders[folder];
}

}  // namespace

QStringList findSidecars(const PathParts& picture, SidecarSearch search)
{
    const QStringList stems = {picture.base, picture.base + '.' + picture.extension};
    QStringList found;
    for (const QString& stem : stems)
        for (const char* const end : {ending, ".XMP"})
            if (const QString path = picture.folder + stem + end; QFileInfo(path).isFile())
                found += path;
    if (!found.isEmpty())
        return found;

    const std::shared_ptr<FolderSidecars> sidecars = sidecarsOf(picture.folder);
    const std::lock_guard<std::mutex> lock(sidecars->guard);
    sidecars->update(QFile::encodeName(picture.folder + '.'), search);
    for (const QString& stem : stems)
        if (const QString name = sidecars->find(stem);
            !name.isEmpty() && QFileInfo(picture.folder + name).isFile())
            found += picture.folder + name;
    return found;
}
