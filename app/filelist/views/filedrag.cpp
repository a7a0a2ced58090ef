/*
 * Handles drags of files out of a list's view, into it and within it. An incoming drag is either a
 * move of the view's own selected rows to a gap or an offer of new files for the list. dragMove()
 * and drop() choose between the two by the same tests, so what the user sees while dragging
 * matches what the drop does.
 */
#include "app/filelist/views/filedrag.h"

#include <QAbstractItemView>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemlist.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/model/itemselection.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mythumbsettings.h"

namespace {

// Limits the picture to 300 logical pixels a side: at a pixel ratio of 2, 1200 x 800 becomes 600 x
// 400 and shows as 300 x 200. Without an image the result is empty, and the drag gets no picture
// of its own.
QPixmap dragPicture(const ItemData& item, qreal pixelRatio)
{
    if (!item.getImage())
        return {};
    QPixmap picture = QPixmap::fromImage(*item.getImage());
    const int most = int(300 * pixelRatio);
    if (picture.width() > most || picture.height() > most)
        picture = picture.scaled(most, most, Qt::KeepAspectRatio);
    picture.setDevicePixelRatio(pixelRatio);
    return picture;
}

// The cast is unchecked, so the view must use an ItemSelectionModel. canMoveTo() relies on one
// index per row, in row order.
QList<QModelIndex> selectedRows(const QAbstractItemView* view)
{
    return static_cast<const ItemSelectionModel*>(view->selectionModel())->selectedIndexes();
}

}  // namespace

void dragSelectedFiles(QAbstractItemView* view)
{
    const ItemList files(ItemSelection(static_cast<ItemSelectionModel*>(view->selectionModel())));
    if (files.isEmpty())
        return;
    // Qt deletes the drag object when the drag is over, and the drag object owns its data.
    auto* const drag = new QDrag(view);
    drag->setMimeData(files.model->mimeData(files));
    if (files.count() == 1)
        drag->setPixmap(dragPicture(*files.itemAt(0), view->devicePixelRatioF()));
    drag->exec(Qt::CopyAction);
}

bool acceptAsCopy(QDropEvent* event)
{
    const bool accepts = event->mimeData()->hasUrls() && event->possibleActions() & Qt::CopyAction;
    event->setDropAction(accepts ? Qt::CopyAction : Qt::IgnoreAction);
    event->setAccepted(accepts);
    return accepts;
}

QStringList localPaths(const QMimeData* data)
{
    QStringList paths = ItemList(data->urls()).filenameList();
    paths.removeAll({});
    return paths;
}

FileDrop::FileDrop(QAbstractItemView* view) : m_view(view), m_dropIndicator(new QWidget(view->viewport()))
{
    view->setDropIndicatorShown(false);
    m_dropIndicator->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_dropIndicator->setAutoFillBackground(true);
    m_dropIndicator->setBackgroundRole(QPalette::Highlight);
    m_dropIndicator->hide();
}

ItemModel* FileDrop::model() const
{
    return qobject_cast<ItemModel*>(m_view->model());
}

bool FileDrop::canMoveTo(int row) const
{
    const QList<QModelIndex> rows = selectedRows(m_view);
    if (rows.isEmpty() || !MySingleton<MyThumbSettings>::instance().viewSettings.allowCustomOrder)
        return false;
    const int first = rows.first().row(), last = rows.last().row();
    // A block without holes that is dropped at its own edges or inside itself would not move. With
    // rows 3 to 5 selected, gaps 3 to 6 are refused, while 2 and 7 are fine. Rows 3 and 5 alone
    // span three rows but count two, so any gap is accepted and brings them together.
    const bool areThere = last - first + 1 == rows.size() && row >= first && row <= last + 1;
    return !areThere;
}

// A list that shows a folder accepts no other files.
bool FileDrop::acceptsNewFiles(QDropEvent* event) const
{
    // Refused first, because the chain below stops at the first false and may not reach
    // acceptAsCopy().
    event->ignore();
    return event->source() != m_view && model()->currentFolder().isEmpty() && acceptAsCopy(event);
}

// Accepts every file drag, because a drag refused here would go to the surrounding window.
void FileDrop::dragEnter(QDragEnterEvent* event) const
{
    acceptsNewFiles(event);
    if (event->mimeData()->hasUrls())
        event->accept();
}

void FileDrop::dragMove(QDragMoveEvent* event, const Gap& gap)
{
    const bool moves = event->source() == m_view && canMoveTo(gap.row);
    m_dropIndicator->setGeometry(gap.bar);
    m_dropIndicator->setVisible(moves);
    if (moves)
        acceptAsCopy(event);
    else
        acceptsNewFiles(event);
}

// Nothing is kept from dragMove(), so the event is judged again here. A drop that fits neither
// case stays refused.
void FileDrop::drop(QDropEvent* event, const Gap& gap)
{
    m_dropIndicator->hide();
    if (event->source() == m_view && canMoveTo(gap.row)) {
        model()->move(selectedRows(m_view), model()->index(gap.row, 0));
        acceptAsCopy(event);
    } else if (acceptsNewFiles(event)) {
        model()->addFileList(ItemList(model(), event->mimeData(), false).filenameList());
    }
}
