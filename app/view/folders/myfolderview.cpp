/*
 * A folder tree on top of its own MyDirModel, in which selecting a row emits changeFolder.
 * keepingCurrent suspends that signal while a right click or a context menu moves the selection,
 * then restores the former folder. During a drag, resting on a row expands it after a second, and
 * dragMoveEvent refuses impossible targets and chooses moving within one device. Renaming runs
 * through the item editor into the model, while deletion merely makes the model emit a request.
 */
#include "app/view/folders/myfolderview.h"

#include <sys/stat.h>

#include <QDropEvent>
#include <QEventLoop>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QMimeData>
#include <optional>

#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "app/meta/path.h"
#include "app/view/folders/mydirmodel.h"

namespace {

const GeneralSettings& settings()
{
    return MySingleton<GeneralSettings>::instance();
}

std::optional<dev_t> deviceOf(const QString& path)
{
    // lstat() looks at a link itself, which is what a move would affect. A target path ends with a
    // slash, so there a link is followed to its folder.
    struct stat facts;
    return lstat(QFile::encodeName(path), &facts) ? std::nullopt : std::optional(facts.st_dev);
}

// True if the item is already in the target folder, or would end up inside itself.
bool cannotGo(const QString& item, const QString& target)
{
    QString folder;
    splitPath(item, &folder, nullptr);
    // The added slash limits the match to whole names: /a/b cannot go to /a/b/c/ but can go to
    // /a/bc/.
    return !item.isEmpty() && (folder == target || target.startsWith(item + '/'));
}

}  // namespace

MyFolderView::MyFolderView(QWidget* parent) : QTreeView(parent), m_model(new MyDirModel(this))
{
    setModel(m_model);
    setUniformRowHeights(true);
    setHeaderHidden(true);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setStretchLastSection(false);
    setEditTriggers(SelectedClicked | EditKeyPressed);
    setDragDropMode(DragDrop);
    m_expandTimer.setSingleShot(true);
    m_expandTimer.setInterval(1000);
    connect(&m_expandTimer, &QTimer::timeout, this, &MyFolderView::onExpandItem);
    // setModel() creates the selection model, so this connection has to come after it.
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &MyFolderView::onCurrentChanged);
}

QString MyFolderView::pathname() const
{
    return m_model->filePath(currentIndex());
}

void MyFolderView::setPathname(const QString& path)
{
    if (path == pathname())
        return;
    setAutoScroll(true);
    if (path.startsWith("//") && !settings().expandUNC)
        return expandRoot();
    // Selecting the index runs onCurrentChanged, so changeFolder is emitted for a path set by the
    // program too.
    if (const QModelIndex index = m_model->index(path); index.isValid())
        setCurrentIndex(index);
    resizeToContents();
}

void MyFolderView::expandRoot()
{
    expand(m_model->index(0, 0));
    resizeToContents();
}

// Now, and again when the rows have been laid out.
void MyFolderView::resizeToContents()
{
    onDelayedResizeToContents();
    QTimer::singleShot(500, this, &MyFolderView::onDelayedResizeToContents);
}

void MyFolderView::onDelayedResizeToContents()
{
    // Measuring asks for the icons of rows. The placeholder spares the lookup of real ones, which
    // are fetched when the rows are painted.
    m_model->setUsePlaceholders(true);
    header()->resizeSections(QHeaderView::ResizeToContents);
    m_model->setUsePlaceholders(false);
}

void MyFolderView::setShowHiddenFolder(bool show)
{
    m_model->setShowHiddenFolder(show);
}

void MyFolderView::checkCurrentFolder()
{
    m_model->check(currentIndex());
}

void MyFolderView::onFolderChanged(const QString& path)
{
    // If the last parts of the path have no node, index() gives the nearest ancestor found, and
    // checking that one can add the missing folder.
    m_model->check(m_model->index(path));
}

void MyFolderView::onCurrentChanged(const QItemSelection& selected)
{
    if (!m_keepsCurrent && !selected.indexes().isEmpty())
        emit changeFolder(m_model->filePath(selected.indexes().first()));
}

// The index is persistent, because the current folder may vanish while the confirmation box is open.
void MyFolderView::deleteCurrent()
{
    const QPersistentModelIndex folder = currentIndex();
    if (!m_model->canBeDeleted(folder))
        return;
    if (!settings().confirmDel ||
        QMessageBox::question(this, tr("Delete folder"), tr("Are you sure to delete this folder?")) ==
            QMessageBox::Yes)
        m_model->remove(folder);
}

void MyFolderView::renameCurrent()
{
    rename(currentIndex());
}

void MyFolderView::rename(const QModelIndex& index)
{
    if (!edit(index, AllEditTriggers, nullptr))
        return;
    // Keeps this call from returning until the editor is gone. The index is not used after exec(),
    // because rows may change while the loop runs.
    QEventLoop loop;
    // The editor is also destroyed when its row is removed.
    connect(indexWidget(index), &QObject::destroyed, &loop, &QEventLoop::quit);
    connect(itemDelegate(), &QAbstractItemDelegate::closeEditor, &loop, &QEventLoop::quit);
    loop.exec();
}

bool MyFolderView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    // The editor exists only after this call, so the validator is set afterwards. Without an
    // editor the cast gives null.
    const bool isEditing = QTreeView::edit(index, trigger, event);
    if (auto* const editor = qobject_cast<QLineEdit*>(indexWidget(index)))
        editor->setValidator(&m_validator);
    return isEditing;
}

// Runs work(), then restores the current folder without emitting changeFolder. If none was selected before,
// the new selection stays and is signalled.
void MyFolderView::keepingCurrent(const std::function<void()>& work)
{
    const QPersistentModelIndex current = selectionModel()->hasSelection() ? currentIndex() : QModelIndex();
    m_keepsCurrent = true;
    work();
    // Restored while the flag is still set, so the change back stays silent. If the folder
    // vanished during work(), the index is invalid and the selection left over is signalled below.
    if (current.isValid())
        setCurrentIndex(current);
    m_keepsCurrent = false;
    if (!current.isValid())
        onCurrentChanged(selectionModel()->selection());
}

void MyFolderView::mousePressEvent(QMouseEvent* event)
{
    // Otherwise clicking a partly hidden row would scroll the tree under the pointer. Keys and
    // setPathname turn scrolling on again.
    setAutoScroll(false);
    if (event->button() == Qt::RightButton)
        keepingCurrent([&] { QTreeView::mousePressEvent(event); });
    else
        QTreeView::mousePressEvent(event);
}

void MyFolderView::contextMenuEvent(QContextMenuEvent* event)
{
    const QModelIndex index =
        event->reason() == QContextMenuEvent::Keyboard ? currentIndex() : indexAt(event->pos());
    keepingCurrent([&] {
        // The clicked row is current while the signal is handled, so a directly connected slot can
        // call deleteCurrent() or renameCurrent() for it.
        setCurrentIndex(index);
        emit contextMenu(event->globalPos(), index);
    });
}

void MyFolderView::keyPressEvent(QKeyEvent* event)
{
    setAutoScroll(true);
    QTreeView::keyPressEvent(event);
}

void MyFolderView::dragEnterEvent(QDragEnterEvent* event)
{
    setAutoScroll(true);
    QTreeView::dragEnterEvent(event);
}

void MyFolderView::dragMoveEvent(QDragMoveEvent* event)
{
    const QModelIndex index = indexAt(event->pos());
    // The timer restarts only when the row changes; small movements within a row do not delay its
    // expansion.
    if (m_hovered != index) {
        m_hovered = index;
        m_expandTimer.start();
    }
    // Comes first because it sets the event's state, which the code below may override.
    QTreeView::dragMoveEvent(event);
    if (!event->mimeData()->hasUrls() || !(m_model->flags(index) & Qt::ItemIsDropEnabled))
        return;

    const QString target = m_model->filePath(index);
    const std::optional<dev_t> device = deviceOf(target);
    // Alt alone prevents the forced move, as does a target whose device is unknown.
    bool moves = event->keyboardModifiers() != Qt::AltModifier && device;
    for (const QUrl& url : event->mimeData()->urls()) {
        const QString item = QDir::cleanPath(url.toLocalFile());
        if (cannotGo(item, target))
            return event->ignore();
        // The loop goes on after the first item from another device, since a later one may still
        // rule out the drop altogether.
        moves = moves && deviceOf(item) == device;
    }
    if (moves) {
        event->setDropAction(Qt::MoveAction);
        // acceptProposedAction() would replace the move with the action the source proposed.
        event->accept();
    }
}

void MyFolderView::dragLeaveEvent(QDragLeaveEvent* event)
{
    // A timer still running then finds no row to expand.
    m_hovered = QModelIndex();
    setAutoScroll(false);
    QTreeView::dragLeaveEvent(event);
}

void MyFolderView::dropEvent(QDropEvent* event)
{
    m_hovered = QModelIndex();
    QTreeView::dropEvent(event);
}

void MyFolderView::onExpandItem()
{
    if (m_hovered.isValid())
        expand(m_hovered);
}
