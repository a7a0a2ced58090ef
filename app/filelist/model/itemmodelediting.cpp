// ItemModel: moving, removing and renaming entries, and creating folders.
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/model/itemmodelmanager.h"
#include "app/meta/path.h"

namespace {

// Expects a name that has been through cleanName(), as both rename() overloads do, so that the
// checked name is the one used on disk.
bool canRename(const ItemData& item, const QString& name)
{
    return item.isEditable() && item.archivePath().isEmpty() && isFileName(name);
}

QString cleanName(const QString& text)
{
    // The pair "\r\n" goes first: removing '\n' alone would leave its '\r' behind. "a\r\nb"
    // becomes "ab".
    return text.trimmed().remove("\r\n").remove('\n');
}

// The result is ascending and free of duplicates. move() needs the order for its binary search,
// and removeIndexes() needs unique rows so that no item is removed and deleted twice.
QVector<int> rowsOf(const QList<QModelIndex>& indexes)
{
    QVector<int> rows;
    for (const QModelIndex& index : indexes)
        if (index.isValid() && index.column() == 0)
            rows.append(index.row());
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    return rows;
}

// One file of a batch, with its full path before, during and after the two passes.
struct Renaming {
    ItemData* item;
    QString from, between, to;
};

}  // namespace

// Splits the full list into the items before the target, the moved ones and those from the target
// on, then joins them. With A B C D, moving row 0 to row 3 gives B C A D. The moved items keep
// their relative order.
void ItemModel::move(const QList<QModelIndex>& indexes, const QModelIndex& destination)
{
    if (!m_viewSettings->allowCustomOrder)
        return;
    stopThread(false);
    // Files hidden by the filter keep their relative positions, and files added later go to the end.
    QVector<ItemData*> all = m_allItems;
    // Hidden files need a place among the visible ones, so the whole list is sorted by the role
    // still in force; this must come before the switch to CustomOrder. If nothing is hidden, the
    // loop below fills every slot anyway.
    if (count() < all.size())
        sortItems(all);
    int shown = 0;
    // Slots of visible items are refilled in their order on screen, while hidden items (row -1)
    // stay put. A sorted list A, h, B shown as B, A becomes B, h, A.
    for (ItemData*& item : all)
        if (item->row >= 0)
            item = m_visibleItems[shown++];

    m_viewSettings->sort = ItemViewSettings::CustomOrder;
    // Nothing is written yet. The flag makes the next saveCustomOrder() store the order, which
    // also requires that the sort role is CustomOrder.
    m_customOrderModified = true;
    emit sortHasChanged(ItemViewSettings::CustomOrder, sortOrder());

    const QVector<int> rows = rowsOf(indexes);
    // Without a valid destination the target is count(), which no row equals, so "after" stays
    // empty and the moved items end up last.
    const int target = destination.isValid() ? destination.row() : count();
    QVector<ItemData*> before, moved, after;
    bool isBehind = false;
    for (ItemData* const item : qAsConst(all)) {
        // Tested before the item is assigned, so the split still happens at the right place if the
        // target row is itself being moved.
        isBehind |= item->row == target;
        const bool isMoved = std::binary_search(rows.begin(), rows.end(), item->row);
        (isMoved ? moved : isBehind ? after : before).append(item);
    }
    m_allItems = before + moved + after;
    rearrange([this] {
        // The rows are still the old ones here, as rearrange() renumbers after this callback.
        // Exactly as many items have a row as m_visibleItems has slots, so the copy fits.
        std::copy_if(m_allItems.cbegin(), m_allItems.cend(), m_visibleItems.begin(),
                     [](const ItemData* item) { return item->row >= 0; });
    });
    startThread();
}

bool ItemModel::removeIndexes(const QList<QModelIndex>& indexes)
{
    if (indexes.isEmpty())
        return false;
    QVector<ItemData*> items;
    for (const int row : rowsOf(indexes))
        if (ItemData* const item = itemAt(row))
            items.append(item);
    // This also ends watching. startThread() resumes it, because it finds no watched directories.
    stopThread(true);
    removeItems(items);
    startThread();
    return true;
}

// Takes items out of both lists and then deletes them, so callers must not use the pointers
// afterwards. Hidden items are handled too; they just have no row to remove.
void ItemModel::removeItems(const QVector<ItemData*>& items)
{
    if (items.isEmpty())
        return;
    stopThread(false);
    QVector<int> rows;
    // The flag is scratch space: cleared for the items to go, set for the rest, so that one pass
    // can erase them all. takeFolder() uses the same flag and therefore collects its results
    // before calling this.
    for (ItemData* const item : qAsConst(m_allItems))
        item->setFlag(true);
    for (ItemData* const item : items) {
        item->setFlag(false);
        if (item->row >= 0)
            rows.append(item->row);
    }
    // Emitted while the items still exist and are still listed, since the path is read from them.
    for (int i = items.size() - 1; i >= 0; --i)
        emit itemRemoved(items[i]->fullFilename());
    m_allItems.erase(std::remove_if(m_allItems.begin(), m_allItems.end(),
                                    [](const ItemData* item) { return !item->flag(); }),
                     m_allItems.end());
    std::sort(rows.begin(), rows.end());
    hideRows(rows);
    // Deletion comes last because hideRows() still reads the items through m_visibleItems.
    deleteItems(items);
}

// Takes rows out of the view, while their items stay in m_allItems. The rows must be ascending and
// unique, because neighbours are joined into runs: 2, 3, 4, 8 become 2-4 and 8-8.
void ItemModel::hideRows(const QVector<int>& rows)
{
    struct Run {
        int first, last;
    };
    QVector<Run> runs;
    for (const int row : rows) {
        if (runs.isEmpty() || runs.last().last != row - 1)
            runs.append({row, row});
        runs.last().last = row;
        // Row -1 marks an item as not shown. The reset branch below finds the items to drop by it.
        m_visibleItems[row]->row = -1;
    }
    // Views walk all their rows for each removed range, so with many ranges a reset is faster.
    const int mostRuns = 100;
    const bool resets = runs.size() > mostRuns;
    if (resets)
        beginResetModel();
    // Going from the last run to the first keeps the row numbers of the remaining runs valid. With
    // 2-4 and 8-8, removing 2-4 first would shift row 8 to 5.
    for (int i = runs.size() - 1; i >= 0 && !resets; --i) {
        beginRemoveRows({}, runs[i].first, runs[i].last);
        m_visibleItems.remove(runs[i].first, runs[i].last - runs[i].first + 1);
        numberRows(runs[i].first);
        endRemoveRows();
    }
    if (!resets)
        return;
    m_visibleItems.erase(std::remove_if(m_visibleItems.begin(), m_visibleItems.end(),
                                        [](const ItemData* item) { return item->row < 0; }),
                         m_visibleItems.end());
    numberRows();
    endResetModel();
}

// Returns false, with nothing touched, if there is no item, the name is not allowed or the name
// stays the same.
bool ItemModel::rename(const QModelIndex& index, const QString& text)
{
    ItemData* const item = itemAt(index.row());
    const QString name = cleanName(text);
    if (!item || !canRename(*item, name) || name == item->filename())
        return false;
    const QString oldPath = item->fullFilename();
    emit beginFileOperation();
    if (item->isFolder())
        emit folderAboutToBeRenamed(oldPath);
    ItemModelManager& manager = MySingleton<ItemModelManager>::instance();
    // All models are halted during the change on disk. start() below must get the same model, as
    // it ignores any other.
    manager.stop(this);
    // QFile::rename() never overwrites.
    const bool isDone = QFile::rename(oldPath, item->pathname() + name);
    if (isDone) {
        item->setFilename(name);
        emitDataChanged(item->row);
        // The manager passes this on to the other models and reads the new path from the item, so
        // the item must already have its new name.
        emit itemRenamed(item->row, oldPath);
    }
    manager.start(this);
    emit endFileOperation();
    return isDone;
}

// Renames all files or none. Rows without an item are skipped, but one unacceptable name ends the
// batch before any file is touched. An unchanged name is accepted here and makes the same two
// steps.
bool ItemModel::rename(const QList<QPair<int, QString>>& names)
{
    QVector<Renaming> renamings;
    for (const auto& [row, text] : names) {
        ItemData* const item = itemAt(row);
        const QString name = cleanName(text);
        if (!item)
            continue;
        if (!canRename(*item, name))
            return false;
        const int fitting = 60;  // characters; fits the name length limit with the prefix, in any script
        // The running number keeps temporary names distinct even if two files share their first 60
        // characters.
        const QString between =
            QString("tmp-pexolt-%1-%2").arg(renamings.size()).arg(item->filename().left(fitting));
        renamings.append({item, item->fullFilename(), item->pathname() + between, item->pathname() + name});
    }
    stopThread(true);

    // Files may swap names, so all are first renamed to temporary names.
    int moved = 0, renamed = 0;
    while (moved < renamings.size() && QFile::rename(renamings[moved].from, renamings[moved].between))
        ++moved;
    const bool isFree = moved == renamings.size();
    while (isFree && renamed < moved && QFile::rename(renamings[renamed].between, renamings[renamed].to))
        ++renamed;
    const bool isDone = isFree && renamed == moved;
    // On failure the finished steps are undone in reverse. If three files got temporary names and
    // the second final rename failed, one file goes back to its temporary name, then all three to
    // their original names.
    for (int i = renamed - 1; i >= 0 && !isDone; --i)
        QFile::rename(renamings[i].to, renamings[i].between);
    for (int i = moved - 1; i >= 0 && !isDone; --i)
        QFile::rename(renamings[i].between, renamings[i].from);

    // The items change only once the whole batch has succeeded on disk, so on failure the list
    // keeps the old names.
    for (const Renaming& renaming : renamings) {
        if (!isDone)
            break;
        QString name;
        splitPath(renaming.to, nullptr, &name);
        renaming.item->setFilename(name);
        emitDataChanged(renaming.item->row);
        emit itemRenamed(renaming.item->row, renaming.from);
    }
    startThread();
    return isDone;
}

// Uses the first free number: if 1 and 2 exist, the folder gets 3. The result is an invalid index
// without a current folder, inside an archive, when mkdir() fails or when all 999 names are taken.
QModelIndex ItemModel::createNewFolder()
{
    if (m_currentFolder.isEmpty() || m_listMode == ListsArchive)
        return {};
    const int mostNames = 999;
    for (int i = 1; i <= mostNames; ++i) {
        const QString name = tr("New Folder %1").arg(i);
        if (QFileInfo::exists(m_currentFolder + name))
            continue;
        if (!QDir(m_currentFolder).mkdir(name))
            return {};
        FileFacts facts = factsOfName(m_currentFolder + name);
        readFacts(facts);
        auto* const item = new ItemData(facts);
        appendItems({item});
        return index(item);
    }
    return {};
}

void ItemModel::folderIsRenamed(const QString& pathname, const QString& oldName, const QString& newName)
{
    // m_currentFolder ends with a slash, so one is added for the comparison. The list mode is kept
    // when the folder is reopened.
    if (m_currentFolder == pathname + oldName + '/')
        openFolderAndStartThread(pathname + newName, m_listMode == ListsFolderTree);
}

// Must be paired with fileOperationEnd(), which restarts the loader. Listeners hear of the start
// after loading has stopped, and of the end before it resumes.
void ItemModel::fileOperationStart(bool stopsWatching)
{
    stopThread(stopsWatching);
    emit beginFileOperation();
}

void ItemModel::fileOperationEnd()
{
    emit endFileOperation();
    startThread();
}

// Compares full paths if the name contains a slash, otherwise bare names, where the first match
// wins. Hidden items are not searched; the result is -1 if nothing matches.
int ItemModel::searchFilename(const QString& name) const
{
    const bool isPath = name.contains('/');
    for (const ItemData* const item : m_visibleItems)
        if ((isPath ? item->fullFilename() : item->filename()) == name)
            return item->row;
    return -1;
}
