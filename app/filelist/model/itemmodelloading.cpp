// ItemModel: controlling the background loader and applying its results.
#include <QSet>

#include "app/core/settings/generalsettings.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/loader/thumbloader.h"
#include "app/filelist/loader/thumbloaderthread.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/path.h"

namespace {

const int delayOfChanges = 250;  // milliseconds

}  // namespace

// While use is off, startThread() does nothing, so other methods can keep calling it. Turning it
// on starts loading after the delay, unless the list is empty.
void ItemModel::setUseThread(bool use, int delay)
{
    m_useThread = use;
    if (!use)
        stopThread(false);
    else if (count())
        m_startTimer.start(delay);
}

void ItemModel::setThumbnailSize(int width, int height)
{
    const double scale = MySingleton<GeneralSettings>::instance().scaleFactor;
    // The size is in device pixels and rounded down: 150 at a scale of 1.25 gives 187.
    const QSize size(int(width * scale), int(height * scale));
    m_loader->setThumbnailSize(size);
    bool isAnyTooSmall = false;
    // Hidden items are marked too, so that they are also rebuilt if a later filter shows them.
    for (ItemData* const item : qAsConst(m_allItems)) {
        if (!item->needsThumbnail(size))
            continue;
        item->setRebuildThumbnail();
        isAnyTooSmall = true;
    }
    if (isAnyTooSmall || threadRunning())  // pending requests have the old size
        startThread();
}

// Hands the loader the current rows, so it has to follow every change to m_visibleItems that was
// made after stopThread(). A pending delayed start is dropped, as this call replaces it.
void ItemModel::startThread()
{
    m_startTimer.stop();
    if (!m_useThread)
        return;
    m_loader->setFileList(m_visibleItems, m_loadThumbnail,
                          MySingleton<MyThumbSettings>::instance().viewSettings.onTheFly);
    // Takes up watching again after stopThread(true). If directories are still being watched, they
    // are left as they are.
    if (m_watcher.directories().isEmpty())
        watch({m_currentFolder});
}

// Call before changing items or rows that the loader may be using. Pass true if files on disk are
// about to change, so that the model's own changes don't trigger a rescan.
void ItemModel::stopThread(bool stopsWatching)
{
    m_startTimer.stop();
    m_loader->stopLoading();
    if (stopsWatching)
        stopWatching();
}

bool ItemModel::threadRunning() const
{
    return m_loader->isLoading();
}

ThumbLoaderThread* ItemModel::thread() const
{
    return m_loader->thread();
}

void ItemModel::endThreads()
{
    // Loading is switched off first, so that a later startThread() cannot give the ending thread
    // new work.
    setUseThread(false, 0);
    m_loader->thread()->end();
    m_lister->end();
    m_folderLister->end();
}

void ItemModel::setFirstVisualItem(int first, int last, int selected)
{
    if (m_useThread)
        m_loader->setFirstItemToLoad(first, last, selected);
}

// Views repaint their whole viewport on every dataChanged for full rows, even off-screen ones. Changes to
// off-screen rows are therefore merged and reported on a timer.
void ItemModel::onThumbThreadUpdated(const QVector<int>& rows, bool isNew)
{
    // Collected over all updates until a run completes, when onThumbThreadFinished() reads and
    // clears it.
    m_hasNewFacts |= isNew;
    for (const int row : rows) {
        if (m_loader->isOnScreen(row)) {
            emitDataChanged(row);
            continue;
        }
        // A first row above the last one means that no change is pending. Off-screen rows 40, 12
        // and 57 merge into the range 12 to 57, which also covers the unchanged rows in between.
        const bool isFirst = m_firstChanged > m_lastChanged;
        m_firstChanged = isFirst ? row : qMin(m_firstChanged, row);
        m_lastChanged = isFirst ? row : qMax(m_lastChanged, row);
    }
    // A running timer is not restarted; otherwise a steady stream of results would keep postponing
    // the report.
    if (m_firstChanged <= m_lastChanged && !m_changeTimer.isActive())
        m_changeTimer.start(delayOfChanges);
}

void ItemModel::tellOfChanges()
{
    // Rows may have been removed since they were recorded, so the end is limited to the present
    // list. If nothing is left, no signal is sent.
    const int first = m_firstChanged, last = qMin(m_lastChanged, count() - 1);
    m_firstChanged = 0;
    m_lastChanged = -1;
    if (first <= last)
        emit dataChanged(index(first, 0), index(last, columnCount() - 1));
}

// The order may change: entries assumed to be files may be folders, and sizes and dates are now known.
void ItemModel::onFactsLoaded()
{
    const bool isAnyFolder = std::any_of(m_visibleItems.begin(), m_visibleItems.end(),
                                         [](const ItemData* item) { return item->isFolder(); });
    if (isAnyFolder || sortsByFacts())
        updateOrder();
}

// The filter and the order may depend on what is in the files.
void ItemModel::onThumbThreadFinished(bool isComplete)
{
    // After an interrupted run the flag stays set, so the next complete run still updates the
    // order.
    if (!isComplete || !m_hasNewFacts)
        return;
    m_hasNewFacts = false;
    // The listed roles don't depend on what loading finds inside the files. For them the update is
    // skipped if the filter also admits other files; any other role always leads to updateOrder().
    switch (m_viewSettings->sort) {
        case ItemViewSettings::Name:
        case ItemViewSettings::WholeName:
        case ItemViewSettings::Size:
        case ItemViewSettings::ModifiedDate:
        case ItemViewSettings::CreatedDate:
        case ItemViewSettings::CustomOrder:
        case ItemViewSettings::Number:
        case ItemViewSettings::Unsorted:
            if (m_filterFlags != ItemData::FilterImages && m_filterFlags & ItemData::FilterOthers)
                return;
    }
    updateOrder();
}

// Hides rows that no longer pass the filter and sorts the rest, keeping the selections.
void ItemModel::updateOrder()
{
    stopThread(false);
    // Must come before hideRows(), because the custom order is written from the visible items and
    // would lose the rejected ones.
    saveCustomOrder();
    QVector<int> rejected;
    for (int row = 0; row < count(); ++row)
        if (!m_visibleItems[row]->check(m_filterFlags, false))
            rejected.append(row);
    hideRows(rejected);
    sortTheList();
    startThread();
}

void ItemModel::resetThumb()
{
    for (ItemData* const item : qAsConst(m_visibleItems))
        item->reset();
}

void ItemModel::rebuildThumbnails(const QVector<int>& rows)
{
    stopThread(false);
    for (ItemData* const item : itemsOf(rows))
        item->setRebuildThumbnail();
    startThread();
}

void ItemModel::updateDatabase(const QVector<int>& rows)
{
    stopThread(false);
    for (ItemData* const item : itemsOf(rows))
        item->setReloadMetadata();
    startThread();
}

// An empty list means all visible items. A list whose rows all lack an item gives an empty result
// instead, so it does not turn into a request for everything.
QVector<ItemData*> ItemModel::itemsOf(const QVector<int>& rows) const
{
    QVector<ItemData*> items;
    for (const int row : rows)
        if (ItemData* const item = itemAt(row))
            items.append(item);
    return rows.isEmpty() ? m_visibleItems : items;
}

void ItemModel::filesHaveChanged(const QStringList& paths)
{
    stopThread(true);
    const QSet<QString> changed(paths.begin(), paths.end());
    // The paths may be full or bare names. A bare name matches in every listed folder, and hidden
    // items are reset as well.
    for (ItemData* const item : qAsConst(m_allItems))
        if (changed.contains(item->fullFilename()) || changed.contains(item->filename()))
            item->reset();
    startThread();
}

// Follows a rename that was already done elsewhere, so the disk is not touched. It emits
// itemChanged() and not itemRenamed(), which the manager would pass on to the other models again.
void ItemModel::itemWasRenamed(const QString& path, const QString& newPath)
{
    const int row = searchFilename(path);
    if (row < 0)
        return;
    QString name;
    splitPath(newPath, nullptr, &name);
    stopThread(false);
    itemAt(row)->setFilename(name);
    emitDataChanged(row);
    emit itemChanged(row, ChangedName);
    startThread();
}

void ItemModel::updateItem(int row, bool notify)
{
    if (!itemAt(row))
        return;
    emitDataChanged(row);
    if (notify)
        emit itemChanged(row, ChangedFacts);
}

void ItemModel::updateItems()
{
    if (count())
        emit dataChanged(index(0, 0), index(count() - 1, columnCount() - 1));
}

// A hidden item has no valid index, so nothing is reported for it.
void ItemModel::itemChanged(ItemData* item)
{
    if (index(item).isValid())
        emitDataChanged(item->row);
}

void ItemModel::emitDataChanged(int row)
{
    emit dataChanged(index(row, 0), index(row, columnCount() - 1));
}

// Every row must hold an item. The manager passes the paths to the other models that show the same
// folder, and these reset the matching items.
void ItemModel::emitDBDataChanged(const QVector<int>& rows)
{
    QStringList paths;
    for (const int row : rows)
        paths += itemAt(row)->fullFilename();
    emit dbDataChanged(m_currentFolder, paths);
}

void ItemModel::emitEndChangeItems(const QVector<int>& rows)
{
    for (const int row : rows)
        emitDataChanged(row);
    emit endChangeItems();
}
