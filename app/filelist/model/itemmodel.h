// The model behind every file list: one row per file that passes the filter, in the current sort order.
//
// No call blocks on the disk, except those that modify files or open a folder. Added files are looked up on a
// background thread and arrive with rowsInserted, usually within milliseconds. Loader threads then read their
// contents, rows on screen first. Until then a file's size and dates may be unknown.
#pragma once

#include <QAbstractItemModel>
#include <QFileSystemWatcher>
#include <QStringList>
#include <QTimer>
#include <QVector>
#include <climits>
#include <functional>
#include <string>

#include "app/filelist/loader/filelister.h"
#include "app/filelist/order/textpattern.h"
#include "app/filelist/settings/itemviewsettings.h"

class ItemList;
class ThumbLoader;
class ThumbLoaderThread;

// A custom filter. Filters of the same kind are combined with OR, different kinds with AND.
class ModelFilter {
public:
    explicit ModelFilter(int kind) : kind(kind) {}
    virtual ~ModelFilter() = default;
    virtual bool check(const ItemData& item) const = 0;

    const int kind;
};

class ItemModel : public QAbstractItemModel {
    Q_OBJECT

public:
    enum Role {
        ItemRole = Qt::UserRole + 2,    // the ItemData as void*
        FolderRole = Qt::UserRole + 4,  // the file's folder with its "/"
    };
    enum ListMode { ListsNothing = -1, ListsFolder, ListsFolderTree, ListsFiles, ListsArchive };
    enum SearchIn : unsigned {  // searched in addition to the names
        SearchIptc = 0x2,
        SearchEmbeddedComments = 0x4,
        SearchComments = 0x8,
        SearchXmp = 0x10000,
    };
    enum ItemChange : unsigned { ChangedState = 2, ChangedName = 4, ChangedFacts = 6, ChangedAll = 255 };

    // Uses the global settings if none are given. The settings must outlive the model.
    explicit ItemModel(QObject* parent, ItemViewSettings* settings = nullptr);
    ~ItemModel() override;

    // Adds files, and the contents of folders recursively. Missing files are skipped; a file added twice is
    // listed twice.
    void addFileList(const QStringList& paths);
    void addPictures(const QStringList& paths);  // the same, but takes only the pictures in the folders
    // True while additions are pending. addingFinished is emitted when they are complete or cancelled.
    bool isAdding() const;
    // Blocks until pending additions are complete. Returns false on timeout.
    bool finishAdding(int milliseconds = INT_MAX);

    // Replaces the list immediately with one entry per path, whether the file exists or not.
    void setFileList(const QStringList& paths, const QString& folder);
    void setFileList(const std::vector<std::string>& utf8Paths, const QString& folder);
    void setFileList(const QList<QPair<QString, DBInfo>>& entries, const QString& folder);
    void setFileList(const QVector<ItemData*>& items);  // takes ownership
    void from(const ItemModel* other);
    void clear();

    bool isEmpty() const { return m_allItems.isEmpty(); }  // no entries, not even filtered-out ones
    // Rows, in the order shown.
    int count() const { return m_visibleItems.size(); }
    ItemData* itemAt(int row) const { return m_visibleItems.value(row); }
    const QVector<ItemData*>& visibleItems() const { return m_visibleItems; }
    // The paths of the visible entries, or of all entries. ".." and entries inside archives are omitted.
    QStringList shownFiles() const;
    QStringList allFiles() const;

    // Shows a folder or an archive, and tracks later changes to the folder. Returns false and changes nothing
    // if there is no such folder or archive.
    bool openFolder(const QString& folder, bool recursive);
    bool openFolderAndStartThread(const QString& folder, bool recursive);
    void showRecursive(bool recursive);
    void checkContent(const QString& folder);  // rescans asynchronously
    void refreshThumbnails() { checkContent(m_currentFolder); }
    QString currentFolder() const { return m_currentFolder; }  // ends with "/"; empty if none
    int listMode() const { return m_listMode; }                // ListMode

    // Enables or disables background loading, which is off initially. The start delay is in milliseconds.
    void setUseThread(bool use, int delay);
    void setLoadThumbnail(bool load) { m_loadThumbnail = load; }
    // The size of the picture in a cell, in logical pixels. Thumbnails that are too small are rebuilt.
    void setThumbnailSize(int width, int height);
    void startThread();
    void stopThread(bool stopWatching);  // returns at once; running reads are discarded
    bool threadRunning() const;
    ThumbLoaderThread* thread() const;  // for its signals loadStarted and loadFinished
    void endThreads();                  // permanently
    void updateThumbnails() { startThread(); }
    void resetThumb();
    void rebuildThumbnails(const QVector<int>& rows);  // an empty list means all rows, here and below
    void updateDatabase(const QVector<int>& rows);
    void filesHaveChanged(const QStringList& paths);
    void itemWasRenamed(const QString& path, const QString& newPath);

    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder) override;  // ColumnRole
    int sortColumn() const { return m_viewSettings->sort; }
    Qt::SortOrder sortOrder() const { return Qt::SortOrder(m_viewSettings->sortOrder); }
    void saveCustomOrder();

    void setFilter(unsigned flags);  // ItemData::Filter
    // Shows only files whose name or searched texts match the pattern. An empty pattern removes this filter.
    void setFilter(const QString& pattern);
    void setFilterMethod(ItemViewSettings::FilterType type);
    // Rating and colour filters last only until another filter is set or files are added.
    void setFilterMethod(ItemViewSettings::FilterType type, int rating, int mode, int colour);
    void setFilterRating(int type, int rating);
    void setFilterRatingOrColour(int rating, int mode, int colour);
    void addFilter(ModelFilter* filter);  // does not take ownership
    void removeFilter(ModelFilter* filter);
    void applyFilterList();  // applies only the ModelFilters, and does not sort
    void reset();

    // Moves the rows before the destination (to the end if it is invalid) and switches to custom order.
    void move(const QList<QModelIndex>& indexes, const QModelIndex& destination);
    bool removeIndexes(const QList<QModelIndex>& indexes);  // from the list, never from the disk
    // These rename files on disk. Nothing changes if the name is taken or invalid.
    bool rename(const QModelIndex& index, const QString& name);
    bool rename(int row, const QString& name) { return rename(index(row, 0), name); }
    bool rename(const QList<QPair<int, QString>>& names);  // all or none; files may swap names
    // A list deletes no files: these return false.
    bool deleteIndex(int, bool) { return false; }
    bool deleteIndexes(const ItemList&, bool) { return false; }
    QModelIndex createNewFolder();
    void fileOperationStart(bool stopWatching);
    void fileOperationEnd();
    int searchFilename(const QString& name) const;  // a name or a whole path; -1 when there is none
    // The commands that apply to the items, as a bit mask.
    unsigned checkState(const ItemData* item) const;
    unsigned checkState(const QModelIndex& index) const;
    unsigned checkState(const QList<QModelIndex>& indexes) const;

    QMimeData* mimeData(const ItemList& items) const;
    QMimeData* mimeData(const QModelIndexList& indexes) const override;
    QStringList mimeTypes() const override;
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;  // a no-op: the views handle drops
    Qt::DropActions supportedDropActions() const override;

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex index(const QString& path) const;
    QModelIndex index(const ItemData* item) const;
    QModelIndex parent(const QModelIndex&) const override { return {}; }
    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : count(); }
    int columnCount(const QModelIndex& parent = {}) const override;
    bool hasChildren(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    void itemChanged(ItemData* item);
    void updateItem(int row, bool notify);
    void updateItems();
    void emitDataChanged(int row);
    void emitDBDataChanged(const QVector<int>& rows);
    void emitBeginChangeItems() { emit beginChangeItems(); }
    void emitEndChangeItems(const QVector<int>& rows = {});
    void emitItemChanged(int row) { emit itemChanged(row, ChangedName); }
    void emitItemChanged(int row, bool all) { emit itemChanged(row, all ? ChangedAll : ChangedState); }

public slots:
    void folderIsRenamed(const QString& pathname, const QString& oldName, const QString& newName);
    // Sets the rows on screen. A last row of -1 means all from the first one on.
    void setFirstVisualItem(int first, int last, int selected);

signals:
    void addingFinished();
    void folderChanged(const QString& folder);
    void tagChanged();
    void dbDataChanged(const QString& pathname, const QStringList& list);
    void fileChanged(const QString& pathname, const QStringList& list);
    void beginChangeItems();
    void endChangeItems();
    void itemChanged(int row, unsigned flags);  // ItemChange
    void itemRenamed(int row, const QString& oldPath);
    void itemRemoved(const QString& path);
    void itemsAdded(int first, int last);  // found by a folder scan
    void sortHasChanged(int column, Qt::SortOrder order);
    void beginFileOperation();
    void endFileOperation();
    void folderAboutToBeRenamed(const QString& folder);

private:
    static unsigned flagsOf(ItemViewSettings::FilterType type);

    void onFactsLoaded();
    void onThumbThreadUpdated(const QVector<int>& rows, bool isNew);
    void tellOfChanges();
    void onThumbThreadFinished(bool isComplete);

    void add(const QStringList& paths, Search search);
    void takeFoundFiles();
    void takeFolder();
    void replaceItems(const QVector<ItemData*>& items, const QString& folder, int mode);
    void appendItems(const QVector<ItemData*>& items, bool sorts = true);
    void removeItems(const QVector<ItemData*>& items);
    void hideRows(const QVector<int>& rows);  // rows must be sorted
    void deleteItems(const QVector<ItemData*>& items);
    void deleteAllItems();

    QVector<ItemData*> itemsOf(const QVector<int>& rows) const;
    bool passes(const ItemData& item) const;
    typedef std::function<bool(const ItemData&)> Test;
    void filterList(const Test& alsoWanted = {});
    void filterAgain(const Test& alsoWanted = {});
    void showOnly(const Test& isWanted);
    void resetRows(const std::function<void()>& change);
    bool sortsByFacts() const;  // by file size or date
    void sortItems(QVector<ItemData*>& items) const;
    void sortTheList();
    void updateOrder();
    void rearrange(const std::function<void()>& change);  // reorders rows, keeping selections
    void numberRows(int first = 0);

    void watch(const QStringList& folders);
    void onFolderChanged();
    void stopWatching();

    QVector<ItemData*> m_allItems;      // owned, in the order of addition
    QVector<ItemData*> m_visibleItems;  // the rows
    unsigned m_filterFlags = 0;         // ItemData::Filter
    bool m_recognizeByExt;
    TextPattern m_pattern;
    bool m_isNarrowed = false;  // a rating, colour or custom filter is active
    QVector<ModelFilter*> m_filters;
    ItemViewSettings* m_viewSettings;
    bool m_useThread = false, m_loadThumbnail = true;
    bool m_hasNewFacts = false;  // since filter and order were last updated
    ThumbLoader* m_loader;
    FileLister *m_lister, *m_folderLister;  // for added files, and for the current folder
    QTimer m_startTimer, m_checkTimer, m_changeTimer;
    int m_firstChanged = 0, m_lastChanged = -1;  // range of a pending dataChanged
    QFileSystemWatcher m_watcher;
    int m_listMode = ListsNothing;
    QString m_currentFolder, m_archiveFolder;
    bool m_customOrderModified = false;
};
