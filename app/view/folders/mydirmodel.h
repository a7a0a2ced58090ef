// The file system's folders as a tree. A folder is listed when its children are first requested, and watched
// from then on. All paths that the model returns end with "/".
#pragma once

#include <QAbstractItemModel>
#include <QFileIconProvider>
#include <QFileSystemWatcher>
#include <QSet>
#include <QTimer>
#include <memory>

#include "app/view/folders/mydirmodelthread.h"

// A model with one column, in which an invalid index stands for the unseen root above the
// top-level entries. Even const methods such as rowCount() and index(path) may read the disk and
// create nodes. Paths taken from an index can change with a rename, so callers that wait should
// keep a persistent index rather than a path.
class MyDirModel : public QAbstractItemModel {
    Q_OBJECT

public:
    explicit MyDirModel(QObject* parent = nullptr);
    ~MyDirModel() override;

    QModelIndex index(const QString& path) const;  // skips path components that are not listed
    QString filePath(const QModelIndex& index) const;
    QString fileName(const QModelIndex& index) const;
    void setShowHiddenFolder(bool show) { m_showsHidden = show; }    // in folders listed from now on
    void setUsePlaceholders(bool use) { m_usesPlaceholders = use; }  // for icons, while a view measures rows

    void check(const QModelIndex& index) { checkSubFolder(index); }
    bool rename(const QModelIndex& index, const QString& name);
    QModelIndex newFolder(const QModelIndex& parent);
    void remove(const QModelIndex& index);  // only emits removalRequested

    bool canBeRenamed(const QModelIndex& index) const;
    bool canBeMoved(const QModelIndex& index) const;
    bool canBeDeleted(const QModelIndex& index) const { return canBeMoved(index); }
    bool canFolderBeCreated(const QModelIndex& index) const;
    bool canPaste(const QModelIndex& index) const { return canFolderBeCreated(index); }

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return 1; }
    bool hasChildren(const QModelIndex& parent = {}) const override;
    // Called for its side effect, the listing of the folder; the count is not needed.
    void fetchMore(const QModelIndex& parent) override { rowCount(parent); }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    // The default canDropMimeData() consults these actions and mimeTypes(). Without them a view
    // would refuse dragged files, although dropMimeData itself accepts nothing.
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    QStringList mimeTypes() const override { return {"text/uri-list"}; }
    QMimeData* mimeData(const QModelIndexList& indexes) const override;
    bool dropMimeData(const QMimeData*, Qt::DropAction, int, int, const QModelIndex&) override;

public slots:
    // Lists the folder again. New folders come last.
    void checkSubFolder(const QModelIndex& index, bool testNewFolders = true);
    void removeWatchFolder(const QString& path);  // including its subfolders

signals:
    void folderRenamed(const QString& parentPath, const QString& oldName, const QString& newName);
    void removalRequested(const QString& path);

private:
    struct MyDirNode;

    MyDirNode* nodeOf(const QModelIndex& index) const;
    QModelIndex indexOf(const MyDirNode* node) const;
    // Persistent, because handling one of the indexes may insert or remove rows.
    QList<QPersistentModelIndex> indexesOf(const QString& path) const;
    QDir::Filters filters() const;
    void createChildren(MyDirNode* node) const;
    // test decides whether the thread looks for subfolders in the new nodes.
    void appendChildren(MyDirNode* node, const QStringList& names, bool test) const;
    // The path must end with a slash, or /a/b would also match /a/bc/.
    QStringList stopWatching(const QString& path);
    void onDirectoryChanged(const QString& path);
    void onTimerDirectoryChanged();
    void onChildrenChecked(const QString& path);

    // Owns the whole tree. The pointer is constant but the nodes are not, which lets const methods
    // fill them.
    const std::unique_ptr<MyDirNode> m_root;
    bool m_showsHidden = false, m_usesPlaceholders = false;
    QFileIconProvider m_icons;
    QIcon m_placeholder;
    // Mutable, like m_thread, because the const method createChildren hands new folders to it.
    mutable QFileSystemWatcher m_watcher;
    // Paths reported since m_changeTimer last fired; a set, so repeated reports of a folder count
    // once.
    QSet<QString> m_changedFolders;
    QTimer m_changeTimer;
    // As the last member it is destroyed first, and its destructor waits for the worker while the
    // other members still exist.
    mutable MyDirModelThread m_thread;
};
