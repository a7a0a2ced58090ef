// ItemModel: listing a folder and keeping the list in sync with the disk.
#include <QFileInfo>
#include <QHash>

#include "app/core/settings/fileformat.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/path.h"

namespace {

// An item whose facts are not loaded has nothing to compare with and counts as unchanged.
bool hasChanged(const ItemData& item, const ItemInfo& now)
{
    return item.hasFacts() && (item.file().size() != now.size() || item.fileDate() != now.lastModified());
}

}  // namespace

// Accepts a folder, an archive file or, while an archive is listed, a path inside it, recognised
// by the missing leading slash. For anything else it returns false and keeps the current list. On
// success the list holds just the parent entry until takeFolder() adds the content.
bool ItemModel::openFolder(const QString& folder, bool recursive)
{
    const bool isInArchive = m_listMode == ListsArchive && !folder.startsWith('/');
    const bool isArchive = MySingleton<FileFormat>::instance().isFormat(folder, KindArchive);
    const QFileInfo info(folder);
    if (!isInArchive && !info.isDir() && !(isArchive && info.isFile()))
        return false;

    // While an archive is listed, m_currentFolder is the path of the archive plus a slash, which
    // is cut off here.
    const QString archive = isInArchive ? m_currentFolder.chopped(1) : folder;
    const int mode = isInArchive || !info.isDir() ? ListsArchive : recursive ? ListsFolderTree : ListsFolder;
    replaceItems({ItemData::parentOf(archive)}, archive, mode);
    // Set before checkContent(), which passes it to the lister.
    m_archiveFolder = isInArchive ? withSlash(folder) : QString("/");
    checkContent(m_currentFolder);
    return true;
}

bool ItemModel::openFolderAndStartThread(const QString& folder, bool recursive)
{
    const bool isOpen = openFolder(folder, recursive);
    startThread();
    return isOpen;
}

void ItemModel::showRecursive(bool recursive)
{
    openFolderAndStartThread(m_currentFolder, recursive);
}

// Starts a new listing, but only if the folder is the current one, with or without its final
// slash. A listing still running is cancelled first, so its result cannot be mixed with the new
// one.
void ItemModel::checkContent(const QString& folder)
{
    if (folder.isEmpty() || (folder != m_currentFolder && folder + '/' != m_currentFolder))
        return;
    m_filters.clear();
    m_folderLister->cancel();
    const Search tree = m_viewSettings->showHiddenFiles ? Search::FolderTreeWithHidden : Search::FolderTree;
    if (m_listMode == ListsArchive)
        m_folderLister->start({m_currentFolder.chopped(1), m_archiveFolder}, Search::ArchiveContent);
    else
        m_folderLister->start({m_currentFolder},
                              m_listMode == ListsFolderTree ? tree : Search::FolderContent);
}

// Merges a finished listing into the list, reusing the items of known files so that their loaded
// data survives unless size or date changed. Flagged items are still there; those left unflagged
// are gone.
void ItemModel::takeFolder()
{
    std::vector<FoundFile> found = m_folderLister->take();
    const QStringList folders = m_folderLister->takeFolders();
    // Keep the list if the folder is gone: it may come back, for example on a removable disk.
    if (m_listMode != ListsArchive && folders.isEmpty())
        return;

    QHash<QString, ItemData*> known;
    known.reserve(m_allItems.size());
    for (ItemData* const item : qAsConst(m_allItems)) {
        // The parent entry is flagged beforehand and left out of the lookup, so it is never taken
        // for a deleted file.
        item->setFlag(item->isDotDot());
        if (!item->isDotDot())
            known.insert(item->fullFilename(), item);
    }
    QVector<ItemData*> added;
    for (FoundFile& file : found) {
        ItemData* const item = known.value(file->fullFilename());
        if (!item) {
            added.append(file.release());
            added.last()->setFlag(true);
            continue;
        }
        item->setFlag(true);
        if (!hasChanged(*item, file->file()))
            continue;
        // The loader must be halted before an item it may be working on is reset.
        stopThread(false);
        item->reset(file->file().clone());
        updateItem(item->row, false);
    }
    QVector<ItemData*> gone;
    for (ItemData* const item : qAsConst(m_allItems))
        if (!item->flag())
            gone.append(item);
    removeItems(gone);

    // Right after openFolder() there is at most the parent entry. Such a first listing is sorted
    // even if new files otherwise go to the bottom.
    const bool isFirstLook = m_allItems.size() <= 1;
    const bool staysAtBottom = MySingleton<MyThumbSettings>::instance().newFilesAtBottom && !isFirstLook;
    const int first = count();
    appendItems(added, false);
    // Compares counts instead of using added.size(), as only shown items matter. If count() goes
    // from 10 to 13, rows 10 to 12 are reported, and this must happen before sorting moves them.
    if (count() > first)
        emit itemsAdded(first, count() - 1);
    if (count() > first && !staysAtBottom)
        sortTheList();
    startThread();
    watch(folders);
}

void ItemModel::watch(const QStringList& folders)
{
    // Paths starting with a colon are Qt resources, which cannot change on disk.
    for (const QString& folder : folders)
        if (!folder.isEmpty() && !folder.startsWith(':') && m_listMode != ListsArchive)
            m_watcher.addPath(folder);
}

// Changes come in bursts, so the rescan is delayed.
void ItemModel::onFolderChanged()
{
    const int delay = 2000;  // milliseconds
    // Starting a running timer restarts it, so the delay counts from the last change: after
    // changes at 0 and 1.5 seconds the rescan comes at 3.5 seconds.
    m_checkTimer.start(delay);
}

void ItemModel::stopWatching()
{
    // Qt prints a warning when asked to remove an empty list of paths.
    if (!m_watcher.directories().isEmpty())
        m_watcher.removePaths(m_watcher.directories());
    m_checkTimer.stop();
}
