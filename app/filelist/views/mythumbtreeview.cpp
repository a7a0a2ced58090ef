/*
 * Shows files as rows of a table and handles the mouse, the keys and dragging for them. A press
 * first passes through the special cases, such as the tag box, and reaches QTreeView only if none
 * takes it. What the press did is remembered in m_tagToggled, so that the moves and the release
 * after it are treated alike. While files are dragged over the view, gapAt() turns the pointer's
 * position into a row and a line to draw, and m_fileDrop does the rest.
 */
#include "app/filelist/views/mythumbtreeview.h"

#include <QGuiApplication>

#include "app/filelist/delegates/mydetailitemdelegate.h"
#include "app/filelist/model/itemselectionmodel.h"

MyThumbTreeView::MyThumbTreeView(QWidget* parent)
    : QTreeView(parent), m_visibleRows(this, [this](int y) { return rowAt(y); }), m_fileDrop(this)
{
    setObjectName("MyThumbTreeView");
}

void MyThumbTreeView::setModel(QAbstractItemModel* newModel)
{
    QTreeView::setModel(newModel);
    m_visibleRows.follow(qobject_cast<ItemModel*>(newModel));
}

// Below the last row there is no index, so the row count is returned. The model must be set.
int MyThumbTreeView::rowAt(int y) const
{
    const QModelIndex index = indexAt({0, y});
    return index.isValid() ? index.row() : model()->rowCount();
}

QModelIndexList MyThumbTreeView::selectedIndexes() const
{
    const auto* const selection = qobject_cast<const ItemSelectionModel*>(selectionModel());
    return selection ? selection->selectedIndexes() : QTreeView::selectedIndexes();
}

// Null unless the delegate draws thumbnail cells. Without it there is no tag box to click, and the
// whole cell counts as the name's area in edit().
const MyDetailItemDelegate* MyThumbTreeView::thumbnailDelegate() const
{
    const auto* const delegate = qobject_cast<const MyDetailItemDelegate*>(itemDelegate());
    return delegate && delegate->thumbnailCells ? delegate : nullptr;
}

bool MyThumbTreeView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    const MyDetailItemDelegate* const delegate = thumbnailDelegate();
    const QRect cell = visualRect(index);
    if (!m_nameEditing.allows(index, trigger, event, delegate ? delegate->rectForFilename(cell) : cell) ||
        !QTreeView::edit(index, trigger, event))
        return false;
    m_nameEditing.prepareEditor(this);
    return true;
}

void MyThumbTreeView::keyPressEvent(QKeyEvent* event)
{
    emit keyPressed();
    QTreeView::keyPressEvent(event);
    // Enter on the keypad carries a modifier of its own, so it is tested apart from isEnterKey().
    const bool isKeypadEnter = event->key() == Qt::Key_Enter && event->modifiers() & Qt::KeypadModifier;
    if ((isEnterKey(event) || isKeypadEnter) && currentIndex().isValid() && state() != EditingState)
        emit enterKeyPressed(currentIndex());
}

void MyThumbTreeView::keyReleaseEvent(QKeyEvent* event)
{
    emit keyReleased();
    QTreeView::keyReleaseEvent(event);
}

// The box is looked for in the cell of column 0, whichever column was hit, but the new state is
// written to the Tag column. The result is the model's answer, so if it refuses the change, the
// press is handled as an ordinary one. Folders are left out.
bool MyThumbTreeView::togglesTag(const QMouseEvent* event)
{
    const QModelIndex index = indexAt(event->pos());
    const MyDetailItemDelegate* const delegate = thumbnailDelegate();
    if (!delegate || !index.isValid() || itemOf(index)->isFolder() ||
        !delegate->tagBoxRect(visualRect(index.siblingAtColumn(0))).contains(event->pos()))
        return false;
    const QModelIndex tag = index.siblingAtColumn(ItemViewSettings::Tag);
    return model()->setData(tag, itemOf(index)->isTagged() ? Qt::Unchecked : Qt::Checked, Qt::CheckStateRole);
}

void MyThumbTreeView::mousePressEvent(QMouseEvent* event)
{
    // Reset before any return, or a tag click would go on blocking the moves and releases of later
    // presses.
    m_tagToggled = false;
    const QModelIndex index = indexAt(event->pos());
    const bool isMiddle = event->button() == Qt::MiddleButton && event->modifiers() == Qt::NoModifier;
    if (isMiddle && index.isValid() && !itemOf(index)->isFolder())
        emit middleClicked(index);
    if (takesControlRightPress(this, event))
        return;
    m_tagToggled = togglesTag(event);
    if (!m_tagToggled)
        QTreeView::mousePressEvent(event);
}

void MyThumbTreeView::mouseReleaseEvent(QMouseEvent* event)
{
    tellOfExtraButton(this, event);
    // QTreeView never saw the press on the tag box, so it must not see the release or the moves in
    // between, which could select or drag.
    if (!m_tagToggled)
        QTreeView::mouseReleaseEvent(event);
}

void MyThumbTreeView::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_tagToggled)
        QTreeView::mouseMoveEvent(event);
}

void MyThumbTreeView::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (takesDoubleClick(this, event))
        return;
    const QModelIndex index = indexAt(event->pos());
    const MyDetailItemDelegate* const delegate = thumbnailDelegate();
    // A double click on the picture opens it; on the text beside it, it may start editing.
    if (delegate && index.isValid() && event->pos().x() < delegate->rectForFilename(visualRect(index)).left())
        emit doubleClicked(index);
    else
        QTreeView::mouseDoubleClickEvent(event);
}

void MyThumbTreeView::wheelEvent(QWheelEvent* event)
{
    // Shift has to be the only modifier; with Control held too, the event goes to the base class.
    if (event->modifiers() != Qt::ShiftModifier)
        return QTreeView::wheelEvent(event);
    scrollSideways(this, event);
}

// Dragging with Control held selects rows instead.
void MyThumbTreeView::startDrag(Qt::DropActions)
{
    // No event is passed in here, so the keys are read from the application.
    if (!(QGuiApplication::keyboardModifiers() & Qt::ControlModifier))
        dragSelectedFiles(this);
}

// The half of the row under the pointer decides. For row 3 from 60 to 79, a pointer at 75 is
// behind the centre and gives row 4 with the line at 79; at 65 it gives row 3 with the line at 59.
// Below all rows the result is the row count, with the line under the last row. An empty list
// gives row 0 and a line at the top edge.
FileDrop::Gap MyThumbTreeView::gapAt(const QPoint& position) const
{
    const int count = model()->rowCount(), width = 2;
    const QModelIndex index = indexAt(position);
    const QRect cell = visualRect(index.isValid() ? index : model()->index(count - 1, 0));
    const bool isBehind = !index.isValid() || position.y() > cell.center().y();
    const int row = !index.isValid() ? count : index.row() + isBehind;
    return {row, {0, (isBehind ? cell.bottom() + 1 : cell.top()) - width / 2, viewport()->width(), width}};
}

void MyThumbTreeView::dragEnterEvent(QDragEnterEvent* event)
{
    QAbstractItemView::dragEnterEvent(event);
    m_fileDrop.dragEnter(event);
}

void MyThumbTreeView::dragMoveEvent(QDragMoveEvent* event)
{
    // Calls QAbstractItemView directly and so leaves out QTreeView's own step, the delayed opening
    // of branches.
    QAbstractItemView::dragMoveEvent(event);  // scrolls at the edges
    m_fileDrop.dragMove(event, gapAt(event->pos()));
}

void MyThumbTreeView::dragLeaveEvent(QDragLeaveEvent* event)
{
    m_fileDrop.dragEnd();
    QTreeView::dragLeaveEvent(event);
}

void MyThumbTreeView::dropEvent(QDropEvent* event)
{
    // The base class's dropEvent() isn't called, so scrolling and the dragging state have to be
    // ended here.
    stopAutoScroll();
    setState(NoState);
    m_fileDrop.drop(event, gapAt(event->pos()));
}
