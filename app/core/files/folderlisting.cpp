/*
 * Collects the pictures in a folder and below it, each folder's own files before those of its
 * subfolders. Links to folders wait in a queue until the tree without them is done, and a folder
 * reached by several paths is listed only by the first.
 */
#include "app/core/files/folderlisting.h"

#include <sys/stat.h>

#include <QDir>
#include <set>

#include "app/core/settings/fileformat.h"
#include "app/core/singleton.h"

namespace {

class FolderListing {
public:
    // Linked folders are visited last, so that files get a path without links whenever they have one.
    QStringList run(const QString& top)
    {
        list(top);
        while (!m_links.isEmpty())
            list(m_links.takeFirst());
        return m_files;
    }

private:
    void list(const QString& folder)
    {
        struct stat facts;
        // stat() follows links, so a link shows the numbers of its target. Skipping known folders
        // also ends loops of links. A folder that stat() cannot reach is left out without an
        // error.
        const bool isNew =
            !stat(QFile::encodeName(folder), &facts) && m_known.insert({facts.st_dev, facts.st_ino}).second;
        if (!isNew)
            return;
        const FileFormat& kinds = MySingleton<FileFormat>::instance();
        const QDir::SortFlags order = QDir::Name | QDir::IgnoreCase;
        for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, order)) {
            if (kinds.isFormat(file.fileName(), KindPicture))
                m_files += file.filePath();
        }
        for (const QFileInfo& inner : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, order)) {
            if (inner.isSymLink())
                m_links += inner.filePath();
            else
                list(inner.filePath());
        }
    }

    std::set<std::pair<dev_t, ino_t>> m_known;
    QStringList m_links, m_files;
};

}  // namespace

QStringList listFolderFiles(const QString& folder)
{
    return FolderListing().run(folder);
}
