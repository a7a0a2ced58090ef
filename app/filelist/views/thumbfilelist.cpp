/*
 * Shows the files as a grid of thumbnails and sets up the model and selection behind it. The view
 * works on its own copies of the appearance and view settings, so what it changes there leaves the
 * shared settings alone. Changes of label use, thumbnail size or widget size all end in
 * spreadCells(), which works out how many cells fit on a line and stretches them to fill it. That
 * step needs both the delegate and the model, so the constructor sets the thumbnail size last.
 */
#include "app/filelist/views/thumbfilelist.h"

#include <utility>

#include "app/filelist/delegates/mythumbitemdelegate.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mydelegatesettings.h"
#include "app/filelist/settings/mythumbsettings.h"

ThumbFileList::ThumbFileList(QWidget* parent)
    : MyThumbListView(parent),
      m_ownAppearance(MySingleton<MyThumbSettings>::instance().appearance),
      m_ownViewSettings(MySingleton<MyThumbSettings>::instance().viewSettings),
      m_delegate(new MyThumbItemDelegate(m_ownAppearance, this))
{
    setViewMode(IconMode);
    setSelectionMode(ExtendedSelection);
    setSelectionBehavior(SelectRows);
    setUniformItemSizes(true);
    setResizeMode(Adjust);
    setLayoutMode(SinglePass);
    setDragEnabled(true);
    setDragDropMode(DragDrop);
    setEditTriggers(NoEditTriggers);
    setVerticalScrollMode(ScrollPerPixel);
    setSpacing(m_ownAppearance.itemSpacing);
    setMinimumHeight(96);

    m_ownAppearance.overlayIcons &= ~unsigned(ItemAppearance::OverlayTagBox);
    m_ownAppearance.hoverHighlight = false;
    m_delegate->customSize = true;
    m_delegate->useLabels(false, true);
    setItemDelegate(m_delegate);

    auto* const model = new ItemModel(this, &m_ownViewSettings);
    setModel(model);
    // Must follow setModel(), because Qt gives a view a new selection model whenever its model is
    // set.
    setSelectionModel(new ItemSelectionModel(model, this));
    model->setUseThread(true, 0);
    model->setFilterMethod(ItemViewSettings::AllFiles);
    setThumbSize(96, 64);
}

ThumbFileList::~ThumbFileList()
{
    delete model();  // now, because its destructor reads m_ownViewSettings
}

void ThumbFileList::setUseLabels(bool useLabels)
{
    m_delegate->useLabels(useLabels, true);
    spreadCells();
}

void ThumbFileList::setThumbSize(int width, int height)
{
    m_ownAppearance.thumbWidth = width;
    m_ownAppearance.thumbHeight = height;
    itemModel()->setThumbnailSize(width, height);
    spreadCells();
}

QStringList ThumbFileList::getFileList() const
{
    return itemModel()->shownFiles();
}

void ThumbFileList::removeSelectedFiles()
{
    // The indexes are gathered before the removal, and afterwards only the row number of the first
    // is used. If that was row 3 and three files remain, qMin(3, 2) makes the last file current;
    // with none left the result is -1.
    const QList<QModelIndex> selected = itemSelection()->selectedIndexes();
    if (itemModel()->removeIndexes(selected))
        itemSelection()->setCurrentIndex(qMin(selected.first().row(), itemModel()->count() - 1));
}

void ThumbFileList::clear()
{
    itemModel()->setFileList(QStringList(), QString());
}

void ThumbFileList::resizeEvent(QResizeEvent* event)
{
    MyThumbListView::resizeEvent(event);
    spreadCells();
}

// Widens the cells to fill the viewport, so that no empty strip is left at the side.
void ThumbFileList::spreadCells()
{
    const int least = m_delegate->thumbnailSize().width() + spacing();
    // The scroll bar's width is subtracted even while the bar is hidden. Otherwise its appearance
    // could change the number of cells per line, and with it the need for the bar.
    const int scrollBar = style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, verticalScrollBar());
    const int width = maximumViewportSize().width() - scrollBar - 1;
    // With a width of 500, a least cell of 110 and a spacing of 4, 4 cells fit and each is widened
    // to 125 - 4 = 121. The line height is read before the delegate changes, to match the old
    // scroll position used below.
    const int perLine = qMax(1, width / least), height = lineHeight();
    m_delegate->setLeastWidth(width / perLine - spacing());
    scheduleDelayedItemsLayout();

    // When the grid reflows, keep the same files at the top.
    const int scrolled = verticalScrollBar()->value();
    // m_perLine still describes the old grid here. Scrolled by 600 with lines of 150 and 4 cells
    // each, the top row is 4 * 4 = 16.
    const int topRow = scrolled && height > 0 ? qRound(double(scrolled) / height) * m_perLine : 0;
    // The exchange stands first so that m_perLine is updated even when the view is at the top and
    // nothing has to be scrolled.
    if (std::exchange(m_perLine, perLine) != perLine && topRow)
        scrollTo(model()->index(topRow, 0), PositionAtTop);
}

void ThumbFileList::paintEvent(QPaintEvent* event)
{
    MyThumbListView::paintEvent(event);
    if (!model()->rowCount())
        MySingleton<MyDelegateSettings>::instance().paintEmptyList(viewport());
}
