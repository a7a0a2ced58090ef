/*
 * Presents folders as a tree of MyDirNode objects, whose addresses the model indexes carry as
 * internal pointers. createChildren lists a folder once and has it watched; reported changes are
 * collected, and after a pause checkSubFolder compares the nodes with the disk and inserts or
 * removes rows. Paths of new nodes usually go to m_thread, whose answers set the isEmpty hint.
 * Changes arrive as paths, and one folder can have nodes under several top-level entries, so they
 * are applied to all nodes that indexesOf finds.
 */
#include "app/view/folders/mydirmodel.h"

#include <QCollator>
#include <QMimeData>
#include <QUrl>

#include "app/meta/path.h"

namespace {

// Where desktops mount drives.
QString volumesFolder()
{
    const QString user = qEnvironmentVariable("USER");
    // With USER set to guest, /run/media/guest is tried first, then /media/guest.
    for (const QString& folder : {"/run/media/" + user, "/media/" + user}) {
        if (QFileInfo::exists(folder))
            return folder;
    }
    return "/media";
}

}  // namespace

// Children are held by pointer, so a node keeps its address when the vector grows or shrinks.
// Model indexes and the parent pointers depend on that. row must equal the node's place in its
// parent's vector, because indexOf builds indexes from it without searching.
struct MyDirModel::MyDirNode {
    MyDirNode* createChild(const QString& childName, const QString& childComponent)
    {
        children.push_back(std::make_unique<MyDirNode>());
        MyDirNode* const child = children.back().get();
        child->parent = this;
        child->row = int(children.size()) - 1;
        child->name = childName;
        child->component = childComponent;
        return child;
    }

    void removeChild(int place)
    {
        // erase() returns the node after the removed one; from there on, each has moved up by one
        // row.
        for (auto next = children.erase(children.begin() + place); next != children.end(); ++next)
            --(*next)->row;
    }

    MyDirNode* child(const QString& childName) const
    {
        const auto found = std::find_if(children.begin(), children.end(),
                                        [&](const auto& node) { return node->name == childName; });
        return found == children.end() ? nullptr : found->get();
    }

    // Built from the ancestors at each call, so renaming one node changes the paths of everything
    // below it. A node "docs" under an entry with the component "/home/guest" gives
    // "/home/guest/docs/".
    QString pathname() const { return parent ? withSlash(parent->pathname() + component) : QString(); }
    bool isFolderEntry() const { return parent && parent->parent; }  // not a top-level entry

    MyDirNode* parent = nullptr;
    int row = 0;
    std::vector<std::unique_ptr<MyDirNode>> children;
    QString name, component;  // differ only at the top level, where component is a full path
    QIcon icon;
    bool isListed = false;
    bool isEmpty = false;  // no subfolders; a hint, used until it is listed
};

MyDirModel::MyDirModel(QObject* parent) : QAbstractItemModel(parent), m_root(new MyDirNode)
{
    // The root has no path, and QDir takes an empty one for the current directory. The flag keeps
    // createChildren from listing that.
    m_root->isListed = true;
    // This entry must stay first: index(path) starts from it and lets later, more specific matches
    // replace it.
    m_root->createChild(tr("Computer"), "/");
    m_root->createChild(tr("Home"), QDir::homePath());
    m_root->createChild(tr("Volumes"), volumesFolder());

    QPixmap blank(16, 16);
    blank.fill(Qt::transparent);
    m_placeholder = blank;
    m_changeTimer.setSingleShot(true);
    m_changeTimer.setInterval(400);
    connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this, &MyDirModel::onDirectoryChanged);
    connect(&m_changeTimer, &QTimer::timeout, this, &MyDirModel::onTimerDirectoryChanged);
    // The signal is emitted in the worker thread and delivered through this object's event loop,
    // so nodes are touched in the model's thread alone.
    connect(&m_thread, &MyDirModelThread::childrenChecked, this, &MyDirModel::onChildrenChecked);
}

// Defined here because MyDirNode is incomplete in the header, and unique_ptr needs the whole type
// to delete it.
MyDirModel::~MyDirModel() = default;

MyDirModel::MyDirNode* MyDirModel::nodeOf(const QModelIndex& index) const
{
    return index.isValid() ? static_cast<MyDirNode*>(index.internalPointer()) : m_root.get();
}

QModelIndex MyDirModel::indexOf(const MyDirNode* node) const
{
    return node && node->parent ? createIndex(node->row, 0, const_cast<MyDirNode*>(node)) : QModelIndex();
}

// Finds only nodes that already exist. A folder may appear under several top-level entries.
QList<QPersistentModelIndex> MyDirModel::indexesOf(const QString& path) const
{
    QList<QPersistentModelIndex> indexes;
    for (const auto& top : m_root->children) {
        // Both sides end with a slash, so /home/guest2 does not count as lying under /home/guest.
        const MyDirNode* node = withSlash(path).startsWith(top->pathname()) ? top.get() : nullptr;
        for (const QString& part : path.mid(top->pathname().size()).split('/', Qt::SkipEmptyParts))
            node = node ? node->child(part) : nullptr;
        if (node)
            indexes += indexOf(node);
    }
    return indexes;
}

QModelIndex MyDirModel::index(const QString& path) const
{
    if (path.startsWith(':'))
        return {};
    MyDirNode* node = m_root->children.front().get();
    // The last match wins: a path in the home folder is followed from Home, although Computer
    // matches as well.
    for (const auto& top : m_root->children) {
        if (withSlash(path).startsWith(top->pathname()))
            node = top.get();
    }
    // A path without a leading slash matches no entry and is followed from the first one.
    const QString below = path.startsWith('/') ? path.mid(node->pathname().size()) : path;
    for (const QString& part : below.split('/', Qt::SkipEmptyParts)) {
        // Nodes exist only below listed folders, so each level is listed before the next part is
        // looked up.
        createChildren(node);
        if (MyDirNode* const child = node->child(part))
            node = child;
    }
    return indexOf(node);
}

QString MyDirModel::filePath(const QModelIndex& index) const
{
    return nodeOf(index)->pathname();
}

QString MyDirModel::fileName(const QModelIndex& index) const
{
    return nodeOf(index)->name;
}

QDir::Filters MyDirModel::filters() const
{
    return QDir::Dirs | QDir::NoDotAndDotDot | (m_showsHidden ? QDir::Hidden : QDir::Filters());
}

// Sends no insertion signals. rowCount() calls this before it returns a number, so a view has not
// seen a different count for the folder.
void MyDirModel::createChildren(MyDirNode* node) const
{
    // The flag is set before listing, and a second call does nothing. Later changes have to go
    // through checkSubFolder.
    if (std::exchange(node->isListed, true))
        return;
    const QDir folder(node->pathname());
    // Watching starts before the listing, so that a folder created between the two is still
    // reported.
    if (folder.exists())
        m_watcher.addPath(node->pathname());
    QStringList names = folder.entryList(filters(), QDir::Unsorted);
    QCollator collator(QLocale().language() == QLocale::C ? QLocale(QLocale::English) : QLocale());
    // Numeric mode puts "Folder 2" before "Folder 10".
    collator.setNumericMode(true);  // not supported by the C locale
    std::sort(names.begin(), names.end(), collator);
    appendChildren(node, names, true);
}

// Adds nodes without telling views; where rows may already be known, the caller has to announce
// the insertion.
void MyDirModel::appendChildren(MyDirNode* node, const QStringList& names, bool test) const
{
    QStringList paths;
    for (const QString& name : names)
        paths += node->createChild(name, name)->pathname();
    if (test && !paths.isEmpty())
        m_thread.add(paths, filters());
}

void MyDirModel::onChildrenChecked(const QString& path)
{
    for (const QPersistentModelIndex& index : indexesOf(path)) {
        nodeOf(index)->isEmpty = true;
        emit dataChanged(index, index);
    }
}

void MyDirModel::onDirectoryChanged(const QString& path)
{
    m_changedFolders += path;
    // Starting again restarts the interval, so a burst of changes is handled once, 400 ms after
    // the last of them.
    m_changeTimer.start();
}

void MyDirModel::onTimerDirectoryChanged()
{
    // The set is emptied first, so changes reported during the loop are kept for the next round.
    // Handling one index can remove the rows of another; that persistent index then turns invalid,
    // and checkSubFolder ignores it.
    for (const QString& path : std::exchange(m_changedFolders, {})) {
        for (const QPersistentModelIndex& index : indexesOf(path))
            checkSubFolder(index);
    }
}

void MyDirModel::checkSubFolder(const QModelIndex& index, bool testNewFolders)
{
    if (!index.isValid())
        return;
    MyDirNode* const node = nodeOf(index);
    // A folder not listed before gets its sorted children here, and the comparison below then
    // finds only what has changed since.
    createChildren(node);
    const QStringList listed = QDir(node->pathname()).entryList(filters(), QDir::Unsorted);
    // Starts as all names on disk and loses those that have a node. With nodes a, b, c and folders
    // a, c, d, row b is removed and d remains to be added.
    QSet<QString> unknown(listed.begin(), listed.end());
    // Backwards, so that a removal does not shift the rows still to be visited.
    for (int row = int(node->children.size()) - 1; row >= 0; --row) {
        if (unknown.remove(node->children[size_t(row)]->name))
            continue;
        // Needs the node's path, so it must precede the node's removal.
        stopWatching(node->children[size_t(row)]->pathname());
        beginRemoveRows(index, row, row);
        node->removeChild(row);
        endRemoveRows();
    }
    if (!unknown.isEmpty()) {
        QStringList names = unknown.values();
        names.sort();
        const int first = int(node->children.size());
        // The last row is inclusive: two new folders after three old ones occupy rows 3 to 4. An
        // empty set would give an invalid range, hence the test above.
        beginInsertRows(index, first, first + names.size() - 1);
        appendChildren(node, names, testNewFolders);
        endInsertRows();
    }
}

void MyDirModel::removeWatchFolder(const QString& path)
{
    stopWatching(withSlash(path));
}

// Stops watching the path and its subfolders. Returns the removed paths, relative to it.
QStringList MyDirModel::stopWatching(const QString& path)
{
    QStringList below;
    for (const QString& watched : m_watcher.directories()) {
        if (watched.startsWith(path) && m_watcher.removePath(watched))
            below += watched.mid(path.size());
    }
    return below;
}

bool MyDirModel::rename(const QModelIndex& index, const QString& name)
{
    if (!canBeRenamed(index) || !isFileName(name))
        return false;
    const QString folder = filePath(index.parent()), oldName = fileName(index), oldPath = filePath(index);
    if (name == oldName)
        return true;
    // The watched paths contain the old name, so they are removed before renaming and added again
    // afterwards, under the old name if renaming failed. For /a/old/ and /a/old/sub/ the
    // remainders are "" and "sub/", which become /a/new/ and /a/new/sub/.
    const QStringList watched = stopWatching(oldPath);
    const bool isRenamed = QDir(folder).rename(oldName, name);
    for (const QString& rest : watched)
        m_watcher.addPath((isRenamed ? folder + name + '/' : oldPath) + rest);
    if (!isRenamed)
        return false;

    // The nodes still bear the old name, so the old path finds them. They keep their rows even if
    // the new name sorts elsewhere.
    for (const QPersistentModelIndex& entry : indexesOf(oldPath)) {
        MyDirNode* const node = nodeOf(entry);
        // A top-level entry has a label and a full path instead of a folder name, so it is left as
        // it is.
        if (node->isFolderEntry())
            node->name = node->component = name;
        emit dataChanged(entry, entry);
    }
    emit folderRenamed(folder, oldName, name);
    return true;
}

QModelIndex MyDirModel::newFolder(const QModelIndex& parent)
{
    const int lastNumber = 999;
    if (!canFolderBeCreated(parent))
        return {};
    const QDir folder(filePath(parent));
    QString name;
    // Stops at the first free name. If all 999 are taken, the last one is kept and mkdir() fails
    // on it.
    for (int number = 1; number <= lastNumber && (name.isEmpty() || folder.exists(name)); ++number)
        name = tr("New Folder %1").arg(number);
    if (!folder.mkdir(name))
        return {};
    // Creates the node at once instead of waiting for the watcher, so that its index can be
    // returned. If the node is not found, indexOf turns null into an invalid index.
    checkSubFolder(parent, false);
    return indexOf(nodeOf(parent)->child(name));
}

void MyDirModel::remove(const QModelIndex& index)
{
    if (canBeDeleted(index))
        emit removalRequested(filePath(index));
}

bool MyDirModel::canBeRenamed(const QModelIndex& index) const
{
    return nodeOf(index)->isFolderEntry() && QFileInfo(filePath(index)).isWritable();
}

bool MyDirModel::canBeMoved(const QModelIndex& index) const
{
    const QFileInfo folder(filePath(index));
    return nodeOf(index)->isFolderEntry() && (folder.isReadable() || folder.isWritable());
}

bool MyDirModel::canFolderBeCreated(const QModelIndex& index) const
{
    const QFileInfo folder(filePath(index));
    return folder.isWritable() && !folder.isRoot();
}

QModelIndex MyDirModel::index(int row, int column, const QModelIndex& parent) const
{
    // hasIndex() asks rowCount(), which lists the folder, so the children exist before one is
    // accessed.
    return hasIndex(row, column, parent) ? indexOf(nodeOf(parent)->children[size_t(row)].get())
                                         : QModelIndex();
}

QModelIndex MyDirModel::parent(const QModelIndex& index) const
{
    return indexOf(nodeOf(index)->parent);
}

int MyDirModel::rowCount(const QModelIndex& parent) const
{
    createChildren(nodeOf(parent));
    return int(nodeOf(parent)->children.size());
}

bool MyDirModel::hasChildren(const QModelIndex& parent) const
{
    const MyDirNode* const node = nodeOf(parent);
    // Does not list the folder. An unlisted one counts as expandable until the thread has found it
    // empty.
    return node->isListed ? !node->children.empty() : !node->isEmpty;
}

QVariant MyDirModel::data(const QModelIndex& index, int role) const
{
    if (index.isValid() && (role == Qt::DisplayRole || role == Qt::EditRole))
        return fileName(index);
    if (!index.isValid() || role != Qt::DecorationRole)
        return {};
    // Returned before the node's icon is touched, so the placeholder is not stored there.
    if (m_usesPlaceholders)
        return m_placeholder;
    QIcon& icon = nodeOf(index)->icon;
    // Looked up once and kept in the node. cleanPath() drops the final slash, with which QFileInfo
    // would see an empty file name.
    if (icon.isNull())
        icon = filePath(index) == "/" ? m_icons.icon(QFileIconProvider::Computer)
                                      : m_icons.icon(QFileInfo(QDir::cleanPath(filePath(index))));
    return icon;
}

bool MyDirModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    return role == Qt::EditRole && rename(index, value.toString());
}

QVariant MyDirModel::headerData(int section, Qt::Orientation, int role) const
{
    return section == 0 && role == Qt::DisplayRole ? tr("Folders") : QVariant();
}

Qt::ItemFlags MyDirModel::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return {};
    Qt::ItemFlags flags = Qt::ItemIsSelectable | Qt::ItemIsEnabled;
    flags.setFlag(Qt::ItemIsEditable, canBeRenamed(index));
    flags.setFlag(Qt::ItemIsDragEnabled, canBeMoved(index));
    flags.setFlag(Qt::ItemIsDropEnabled, canFolderBeCreated(index));
    return flags;
}

QMimeData* MyDirModel::mimeData(const QModelIndexList& indexes) const
{
    QList<QUrl> urls;
    for (const QModelIndex& index : indexes) {
        if (index.column() == 0)
            urls += QUrl::fromLocalFile(filePath(index));
    }
    auto* const data = new QMimeData;
    data->setUrls(urls);
    return data;
}

// The owner performs drops. Reporting a successful move would make the drag source delete the files.
bool MyDirModel::dropMimeData(const QMimeData*, Qt::DropAction, int, int, const QModelIndex&)
{
    return false;
}
