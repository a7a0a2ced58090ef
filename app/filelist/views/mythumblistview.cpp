/*
 * Lays files out as a grid and turns keys, mouse, wheel and drags into cursor moves, scrolling,
 * signals and drop positions. Much of it rests on rowAt(), which finds a row from a height in the
 * viewport: the cursor keys use it to count the cells in a line, dragging to find the gap under
 * the pointer, and m_visibleRows gets it as a callback. Events that the view doesn't take for
 * itself go on to the base class. The header must have its model before its columns can be chosen,
 * which setModel() sees to.
 */
#include "app/filelist/views/mythumblistview.h"

#include <QLineEdit>

#include "app/filelist/delegates/mythumbitemdelegate.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mythumbsettings.h"

namespace {

// Shift-click on a scroll bar scrolls by one page.
class ScrollBarEvent : public QObject {
public:
    using QObject::QObject;

private:
    // The filter must sit on a vertical scroll bar: it casts without a check and compares heights.
    // Shift has to be the only modifier. The half of the bar that was pressed decides, not the
    // slider: on a bar 400 high, a press at 150 goes one page up.
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() != QEvent::MouseButtonPress)
            return false;
        const auto* const press = static_cast<const QMouseEvent*>(event);
        if (press->button() != Qt::LeftButton || press->modifiers() != Qt::ShiftModifier)
            return false;
        auto* const bar = static_cast<QScrollBar*>(watched);
        const bool isUpper = press->pos().y() < bar->height() / 2;
        bar->triggerAction(isUpper ? QScrollBar::SliderPageStepSub : QScrollBar::SliderPageStepAdd);
        // Swallows the press, so that the bar doesn't act on it as well.
        return true;
    }
};

}  // namespace

MyThumbListView::MyThumbListView(QWidget* parent)
    : QListView(parent), m_visibleRows(this, [this](int y) { return rowAt(y); }), m_fileDrop(this)
{
    setObjectName("MyThumbListView");
    // Without tracking, moves with no button held wouldn't arrive, and emitEntered() depends on
    // them.
    setMouseTracking(true);
    setTextElideMode(Qt::ElideMiddle);

    verticalScrollBar()->installEventFilter(new ScrollBarEvent(this));
    // Other methods use m_header without a null check, so it has to exist from the start.
    createHeader();
}

// Each call shows the first set of columns again, so a saved header state has to be restored
// afterwards. The base class goes first because resizeHeader() and itemModel() ask the view for
// its model.
void MyThumbListView::setModel(QAbstractItemModel* newModel)
{
    QListView::setModel(newModel);
    m_header->setModel(newModel);
    showFirstSections();
    m_visibleRows.follow(itemModel());
}

ItemSelectionModel* MyThumbListView::itemSelection() const
{
    return qobject_cast<ItemSelectionModel*>(selectionModel());
}

QModelIndexList MyThumbListView::selectedIndexes() const
{
    return itemSelection() ? itemSelection()->selectedIndexes() : QListView::selectedIndexes();
}

// Callers must expect null: edit() then takes the whole cell as the name's area, and emitEntered()
// does nothing.
MyThumbItemDelegate* MyThumbListView::thumbnailDelegate() const
{
    auto* const delegate = qobject_cast<MyThumbItemDelegate*>(itemDelegate());
    return delegate && delegate->customSize ? delegate : nullptr;
}

// Binary search, which needs cell bottoms that never decrease from row to row. With 8 rows, 4 to a
// line, and bottoms at 99 and 199, y = 100 tries rows 4, 2 and 3 and returns 4. The result is the
// row count when all cells end above y, and 0 without a model.
int MyThumbListView::rowAt(int y) const
{
    int first = 0, last = model() ? model()->rowCount() : 0;
    while (first < last) {
        const int middle = (first + last) / 2;
        if (visualRect(model()->index(middle, 0)).bottom() < y)
            first = middle + 1;
        else
            last = middle;
    }
    return first;
}

// Needs at least one row, since sizeHintForRow() returns -1 without it. moveCursor() and
// wheelEvent() check this first.
int MyThumbListView::lineHeight() const
{
    return sizeHintForRow(0) + spacing();
}

// Left and Right wrap from one grid line to the next; Page Up and Down move by the number of visible lines.
QModelIndex MyThumbListView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    const int row = currentIndex().row(), count = model() ? model()->rowCount() : 0;
    if (row < 0 || !isWrapping() || flow() != LeftToRight)
        return QListView::moveCursor(action, modifiers);
    // The first row below the first line equals the number of cells in a line. It is at least 1,
    // as row 0 ends above the height asked for, so the divisions below can't fail.
    const int perLine = rowAt(visualRect(model()->index(0, 0)).bottom() + 1);
    const int page = qMax(1, viewport()->height() / lineHeight());
    const int forward = isRightToLeft() ? -1 : 1;
    // Keeps the column where the line is long enough. With 10 files, 4 to a line, Down from row 7
    // aims at 2 * 4 + 3 = 11 and lands on 9, the last file.
    const auto inLine = [&](int line) { return qMin(line * perLine + row % perLine, count - 1); };
    const int line = row / perLine, lastLine = (count - 1) / perLine;
    switch (action) {
        case MoveLeft:
            return model()->index(qBound(0, row - forward, count - 1), 0);
        case MoveRight:
            return model()->index(qBound(0, row + forward, count - 1), 0);
        case MoveUp:
            return model()->index(inLine(qMax(line - 1, 0)), 0);
        case MoveDown:
            return model()->index(inLine(qMin(line + 1, lastLine)), 0);
        case MovePageUp:
            return model()->index(inLine(qMax(line - page, 0)), 0);
        case MovePageDown:
            return model()->index(inLine(qMin(line + page, lastLine)), 0);
        default:
            return QListView::moveCursor(action, modifiers);
    }
}

bool MyThumbListView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    const MyThumbItemDelegate* const delegate = thumbnailDelegate();
    const QRect cell = visualRect(index);
    // The name editing rules are asked first, so a refused trigger never reaches the base class
    // and opens no editor.
    if (!m_nameEditing.allows(index, trigger, event, delegate ? delegate->rectForFilename(cell) : cell) ||
        !QListView::edit(index, trigger, event))
        return false;
    if (QLineEdit* const editor = m_nameEditing.prepareEditor(this))
        editor->setAlignment(Qt::AlignCenter);
    return true;
}

void MyThumbListView::keyPressEvent(QKeyEvent* event)
{
    // Noted before the base class runs, since handling the key may open an editor that takes the
    // focus.
    const bool isOurs = hasFocus();
    if (isOurs)
        emit keyPressed();
    QListView::keyPressEvent(event);
    // Checked after the base class has run: a key that has just opened an editor must not count as
    // Enter on the file too.
    if (isOurs && isEnterKey(event) && currentIndex().isValid() && state() != EditingState)
        emit enterKeyPressed(currentIndex());
}

void MyThumbListView::keyReleaseEvent(QKeyEvent* event)
{
    if (hasFocus())
        emit keyReleased();
    QListView::keyReleaseEvent(event);
}

void MyThumbListView::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex index = indexAt(event->pos());
    if (event->button() == Qt::MiddleButton && index.isValid()) {
        // Read before the signal, because a connected slot may change the model and leave the
        // index stale.
        const bool isFolder = itemOf(index)->isFolder();
        emit middleClicked(index);
        if (isFolder)
            return;
    }
    if (!takesControlRightPress(this, event))
        QListView::mousePressEvent(event);
}

void MyThumbListView::mouseReleaseEvent(QMouseEvent* event)
{
    tellOfExtraButton(this, event);
    QListView::mouseReleaseEvent(event);
}

void MyThumbListView::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (!takesDoubleClick(this, event))
        QListView::mouseDoubleClickEvent(event);
}

void MyThumbListView::mouseMoveEvent(QMouseEvent* event)
{
    // Kept from the base class, so that moving with an extra button held neither selects nor
    // drags.
    if (event->buttons() & (Qt::ExtraButton1 | Qt::ExtraButton2))
        return;
    QListView::mouseMoveEvent(event);
    if (event->buttons() == Qt::NoButton)
        emitEntered(indexAt(event->pos()).row());
}

void MyThumbListView::leaveEvent(QEvent* event)
{
    QListView::leaveEvent(event);
    emitEntered(-1);
}

// Row -1 means that no cell is under the mouse. Going from 3 to 5 repaints both cells; going from
// 5 to -1 repaints only 5, as update() ignores an invalid index.
void MyThumbListView::emitEntered(int row)
{
    MyThumbItemDelegate* const delegate = thumbnailDelegate();
    if (row == m_hoverRow || !delegate || !delegate->appearance().hoverHighlight)
        return;
    delegate->enterItem(row);
    for (const int changed : {m_hoverRow, row})
        update(model()->index(changed, 0));
    m_hoverRow = row;
}

void MyThumbListView::wheelEvent(QWheelEvent* event)
{
    const int notch = 120, turn = event->angleDelta().y();
    if (!isWrapping())
        return scrollSideways(this, event);
    if (!turn || !model()->rowCount() || !MySingleton<MyThumbSettings>::instance().scrollPerThumb)
        return QListView::wheelEvent(event);
    // Touchpads and fine wheels report fractions of a notch.
    const double line = double(verticalScrollBar()->value()) / lineHeight();
    // Whole notches snap to a line, fractions don't. With lines of 100 pixels and the bar at 260,
    // a turn of -120 gives 3 + 1 = 4 lines, so 400; a turn of -60 gives 2.6 + 0.5 = 3.1, so 310.
    const double wanted = (turn % notch ? line : qRound(line)) - double(turn) / notch;
    verticalScrollBar()->setValue(qRound(wanted * lineHeight()));
}

// Finds the row to insert before and the bar that marks it. The search starts at the line under
// the pointer and passes each cell whose centre is left of it. With 4 to a line, a pointer between
// the centres of 5 and 6 gives row 6. An empty list gives row 0 and a bar without height.
FileDrop::Gap MyThumbListView::gapAt(const QPoint& position) const
{
    const int count = model()->rowCount();
    const auto cellAt = [this](int row) { return visualRect(model()->index(row, 0)); };
    const int lineStart = qMin(rowAt(position.y()), count - 1), top = cellAt(lineStart).top();
    const bool isBelowAll = position.y() > cellAt(count - 1).bottom();
    int row = isBelowAll ? count : lineStart;
    while (row < count && cellAt(row).top() == top && cellAt(row).center().x() < position.x())
        ++row;

    const int width = 3;
    // Behind the last cell of a line, row already belongs to the next line or is the count, so the
    // bar goes to the right edge of the cell before it.
    const bool isLineEnd = row > 0 && (row == count || cellAt(row).top() != top);
    const QRect cell = cellAt(isLineEnd ? row - 1 : row);
    return {row, {isLineEnd ? cell.right() : cell.left() - width / 2, cell.top(), width, cell.height()}};
}

void MyThumbListView::startDrag(Qt::DropActions)
{
    dragSelectedFiles(this);
}

void MyThumbListView::dragEnterEvent(QDragEnterEvent* event)
{
    QAbstractItemView::dragEnterEvent(event);
    m_fileDrop.dragEnter(event);
}

void MyThumbListView::dragMoveEvent(QDragMoveEvent* event)
{
    QAbstractItemView::dragMoveEvent(event);  // scrolls at the edges
    m_fileDrop.dragMove(event, gapAt(event->pos()));
}

void MyThumbListView::dragLeaveEvent(QDragLeaveEvent* event)
{
    m_fileDrop.dragEnd();
    QListView::dragLeaveEvent(event);
}

void MyThumbListView::dropEvent(QDropEvent* event)
{
    // The base class's dropEvent() isn't called, so its clean-up is done here; otherwise the view
    // would stay in its dragging state and might go on scrolling.
    stopAutoScroll();
    setState(NoState);
    m_fileDrop.drop(event, gapAt(event->pos()));
}
