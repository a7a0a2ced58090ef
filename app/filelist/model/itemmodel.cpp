// ItemModel: construction, and adding and replacing files.
#include "app/filelist/model/itemmodel.h"

#include <QDir>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/loader/thumbloader.h"
#include "app/filelist/loader/thumbloaderthread.h"
#include "app/filelist/model/itemmodelmanager.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/path.h"

namespace {

const int delayAfterReplacing = 4000;  // milliseconds

// Paths are stored as absolute, because a batch run changes the current directory.
QString absolute(const QString& path)
{
    // With the current directory /home/x, "b.jpg" becomes "/home/x/b.jpg", while "/a/b.jpg" is
    // unchanged. An empty path stays empty instead of turning into the current directory.
    return path.isEmpty() || path.startsWith('/') ? path : withSlash(QDir::currentPath()) + path;
}

}  // namespace

// Filter and sort settings come from the given object, but recognizeByExt and the thumbnail size
// are taken from the global settings in either case.
ItemModel::ItemModel(QObject* parent, ItemViewSettings* settings)
    : QAbstractItemModel(parent),
      m_recognizeByExt(MySingleton<MyThumbSettings>::instance().viewSettings.recognizeByExt),
      m_viewSettings(settings ? settings : &MySingleton<MyThumbSettings>::instance().viewSettings),
      m_loader(new ThumbLoader(this)),
      m_lister(new FileLister(this)),
      m_folderLister(new FileLister(this))
{
    MySingleton<ItemModelManager>::instance().add(this);
    const ItemAppearance& appearance = MySingleton<MyThumbSettings>::instance().appearance;
    setThumbnailSize(appearance.thumbWidth, appearance.thumbHeight);
    m_filterFlags = flagsOf(ItemViewSettings::FilterType(m_viewSettings->filter));

    connect(m_loader, &ThumbLoader::loaded, this, &ItemModel::onThumbThreadUpdated);
    connect(m_loader, &ThumbLoader::factsLoaded, this, &ItemModel::onFactsLoaded);
    connect(m_loader->thread(), &ThumbLoaderThread::loadFinished, this, &ItemModel::onThumbThreadFinished);
    connect(m_lister, &FileLister::found, this, &ItemModel::takeFoundFiles);
    // The remaining files are taken before the signal goes out, so that a slot connected to
    // addingFinished sees the complete list.
    connect(m_lister, &FileLister::finished, this, [this] {
        takeFoundFiles();
        emit addingFinished();
    });
    connect(m_folderLister, &FileLister::finished, this, &ItemModel::takeFolder);
    // Single-shot timers can be started again while pending, which postpones the one timeout
    // instead of adding another.
    for (QTimer* const timer : {&m_startTimer, &m_checkTimer, &m_changeTimer})
        timer->setSingleShot(true);
    connect(&m_startTimer, &QTimer::timeout, this, &ItemModel::startThread);
    connect(&m_checkTimer, &QTimer::timeout, this, &ItemModel::refreshThumbnails);
    connect(&m_changeTimer, &QTimer::timeout, this, &ItemModel::tellOfChanges);
    connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this, &ItemModel::onFolderChanged);
}

ItemModel::~ItemModel()
{
    // The order matters: the loader stops before the entries it works on are deleted, and the
    // custom order is saved while there is still a list to save.
    MySingleton<ItemModelManager>::instance().remove(this);
    stopThread(true);
    saveCustomOrder();
    deleteAllItems();
}

void ItemModel::addFileList(const QStringList& paths)
{
    add(paths, Search::AllFiles);
}

void ItemModel::addPictures(const QStringList& paths)
{
    add(paths, Search::Pictures);
}

void ItemModel::add(const QStringList& paths, Search search)
{
    QStringList wholePaths = paths;
    // The copy already has the right size, so transform can overwrite it element by element.
    std::transform(paths.begin(), paths.end(), wholePaths.begin(), absolute);
    stopWatching();
    m_lister->start(wholePaths, search, sortsByFacts());
}

bool ItemModel::isAdding() const
{
    return m_lister->isBusy();
}

bool ItemModel::finishAdding(int milliseconds)
{
    m_lister->wait(milliseconds);
    return !isAdding();
}

void ItemModel::takeFoundFiles()
{
    QVector<ItemData*> items;
    // release() hands each entry over to the model, which deletes it in deleteItems().
    for (FoundFile& file : m_lister->take())
        items.append(file.release());
    appendItems(items);
}

void ItemModel::appendItems(const QVector<ItemData*>& items, bool sorts)
{
    if (items.isEmpty())
        return;
    stopThread(false);
    m_allItems += items;
    // A rating, colour or custom filter may be active here, so the rows are worked out anew from
    // m_allItems, which already includes the additions.
    if (m_isNarrowed && sorts)
        return filterAgain();
    QVector<ItemData*> shown;
    for (ItemData* const item : items)
        if (passes(*item))
            shown.append(item);
    // Into an empty list the files are inserted already sorted, which spares the views a second
    // change. Otherwise they are appended below the existing rows and the whole list is sorted
    // afterwards.
    const bool isFirst = m_visibleItems.isEmpty();
    if (isFirst && sorts)
        sortItems(shown);
    if (!shown.isEmpty()) {
        // With 10 rows and 3 new files, the inserted range is 10 to 12. After the append count()
        // is 13, so numbering starts at 13 - 3 = 10.
        beginInsertRows({}, count(), count() + shown.size() - 1);
        m_visibleItems += shown;
        // Must precede endInsertRows(), which emits rowsInserted: a connected slot may call
        // index(item), and that relies on item->row.
        numberRows(count() - shown.size());
        endInsertRows();
        if (!isFirst && sorts)
            sortTheList();
    }
    startThread();
}

void ItemModel::setFileList(const QStringList& paths, const QString& folder)
{
    QList<QPair<QString, DBInfo>> entries;
    for (const QString& path : paths)
        entries.append({path, {}});
    setFileList(entries, folder);
}

void ItemModel::setFileList(const std::vector<std::string>& utf8Paths, const QString& folder)
{
    QStringList paths;
    for (const std::string& path : utf8Paths)
        paths += QString::fromStdString(path);
    setFileList(paths, folder);
}

void ItemModel::setFileList(const QList<QPair<QString, DBInfo>>& entries, const QString& folder)
{
    QVector<ItemData*> items;
    items.reserve(entries.size());
    SharedFolder sharedFolder;
    for (const auto& [path, record] : entries) {
        // The facts are derived from the name, so an entry is created even for a file that does
        // not exist. The record is then applied on top of them.
        FileFacts facts = factsOfName(absolute(path));
        sharedFolder.share(facts);
        items.append(new ItemData(facts));
        items.last()->update(record);
    }
    replaceItems(items, folder, ListsFiles);
    startThread();
}

void ItemModel::setFileList(const QVector<ItemData*>& items)
{
    // Keeps the current folder and list mode. Unlike the overloads that take paths, it starts
    // loading only after a delay of 4 seconds.
    replaceItems(items, m_currentFolder, m_listMode);
    m_startTimer.start(delayAfterReplacing);
}

// Copies the entries because each model deletes its own. Hidden entries are copied too, since this
// model's filter decides which of them become rows. The list mode is not taken over.
void ItemModel::from(const ItemModel* other)
{
    QVector<ItemData*> copies;
    for (const ItemData* const item : other->m_allItems)
        copies.append(new ItemData(*item));
    replaceItems(copies, other->m_currentFolder, m_listMode);
    startThread();
}

void ItemModel::clear()
{
    replaceItems({}, {}, ListsNothing);
}

void ItemModel::replaceItems(const QVector<ItemData*>& items, const QString& folder, int mode)
{
    stopThread(true);
    // Must be read before cancel(), which ends the pending additions.
    const bool wasAdding = isAdding();
    m_lister->cancel();
    m_folderLister->cancel();
    // Has to run while the old folder and its entries are still in place, as both are replaced
    // below.
    saveCustomOrder();
    // From here to endResetModel() the views must not use their indexes, because the entries
    // behind them are deleted and the rows rebuilt.
    beginResetModel();
    deleteAllItems();
    m_allItems = items;
    m_currentFolder = folder.isEmpty() ? folder : withSlash(folder);
    m_listMode = mode;
    m_customOrderModified = false;
    filterList();
    endResetModel();
    if (mode != ListsArchive)
        emit folderChanged(m_currentFolder);
    // Code waiting for the cancelled additions is released last, when the new list can already be
    // read.
    if (wasAdding)
        emit addingFinished();
}

void ItemModel::deleteItems(const QVector<ItemData*>& items)
{
    m_loader->stopLoading();  // a slot connected to the change may have restarted it
    qDeleteAll(items);
}

void ItemModel::deleteAllItems()
{
    // The rows point to the same objects as m_allItems, so they are dropped without deleting
    // anything. exchange() then empties m_allItems before the deletion starts, so neither list
    // ever holds a deleted entry.
    m_visibleItems.clear();
    deleteItems(std::exchange(m_allItems, {}));
}

namespace {

QStringList pathsOf(const QVector<ItemData*>& items)
{
    QStringList paths;
    paths.reserve(items.size());
    for (const ItemData* const item : items)
        if (item->archivePath().isEmpty() && !item->isDotDot())
            paths += item->fullFilename();
    return paths;
}

}  // namespace

QStringList ItemModel::shownFiles() const
{
    return pathsOf(m_visibleItems);
}

QStringList ItemModel::allFiles() const
{
    return pathsOf(m_allItems);
}

// Keeps the rule that m_visibleItems[row]->row equals row, on which index(item) depends. Rows
// before first are left alone, so first must not lie beyond the earliest row that changed.
void ItemModel::numberRows(int first)
{
    for (int row = first; row < count(); ++row)
        m_visibleItems[row]->row = row;
}
