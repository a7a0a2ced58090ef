/*
 * Shows one list of files in two interchangeable views, thumbnails and a table, of which one is
 * visible. Both use the model and the selection of the thumbnail view, so a change made through
 * one appears in the other. A click on either header reaches sortBy(), which remembers column and
 * order, marks both headers and sorts the model. When the files have an order of their own, the
 * headers show no sort column, but the remembered one stays for headerState() and sortNewList().
 */
#include "app/filelist/views/filelistviewex.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QMimeData>
#include <QSignalBlocker>

#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/filelist/views/detailfilelist.h"
#include "app/filelist/views/filedrag.h"
#include "app/filelist/views/headerstate.h"
#include "app/filelist/views/thumbfilelist.h"

namespace {

// Sets the anchor for Shift selections, which each view keeps separately.
void anchorSelection(QAbstractItemView* view, const QModelIndex& index)
{
    if (!index.isValid())
        return;
    // In NoSelection mode setCurrentIndex() moves the current index but leaves the selection
    // alone, which matters because both views share it.
    const QAbstractItemView::SelectionMode mode = view->selectionMode();
    view->setSelectionMode(QAbstractItemView::NoSelection);
    view->setCurrentIndex(index);
    view->setSelectionMode(mode);
}

}  // namespace

FileListViewEx::FileListViewEx(QWidget* parent)
    : QStackedWidget(parent), m_thumbView(new ThumbFileList(this)), m_detailView(new DetailFileList(this))
{
    addWidget(m_thumbView);
    addWidget(m_detailView);
    // The model comes first, because setModel() gives the view a new selection model, which the
    // shared one then replaces. The columns hidden below also exist only once the model is set.
    m_detailView->setModel(itemModel());
    m_detailView->setSelectionModel(itemSelection());
    for (const int column : {ItemViewSettings::Number, ItemViewSettings::Rating,
                             ItemViewSettings::ColourLabel, ItemViewSettings::Info, ItemViewSettings::Tag}) {
        m_detailView->setColumnHidden(column, true);
        m_thumbView->setSectionHidden(column, true);
    }

    showSortIndicator(ItemViewSettings::Name, Qt::AscendingOrder);
    m_detailView->header()->setSectionsClickable(true);
    m_detailView->header()->setSortIndicatorShown(true);
    for (const QHeaderView* const header : {m_thumbView->header(), m_detailView->header()})
        connect(header, &QHeaderView::sortIndicatorChanged, this, &FileListViewEx::sortBy);
    // After the user has moved files, no column is the sort column.
    connect(itemModel(), &ItemModel::sortHasChanged, this,
            [this](int, Qt::SortOrder order) { showSortIndicator(-1, order); });
    // Either signal can mean that the list has become empty, which sortNewList() checks.
    connect(itemModel(), &ItemModel::modelReset, this, &FileListViewEx::sortNewList);
    connect(itemModel(), &ItemModel::rowsRemoved, this, &FileListViewEx::sortNewList);

    m_thumbView->header()->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_thumbView->header(), &QWidget::customContextMenuRequested, this,
            &FileListViewEx::onHeaderCustomContextMenuRequested);
    for (QWidget* const view : {static_cast<QWidget*>(m_thumbView), static_cast<QWidget*>(m_detailView)}) {
        view->setAccessibleName(tr("Input files"));
        view->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(view, &QWidget::customContextMenuRequested, this, &FileListViewEx::onContextMenuRequested);
    }
}

ItemModel* FileListViewEx::itemModel() const
{
    return m_thumbView->itemModel();
}

ItemSelectionModel* FileListViewEx::itemSelection() const
{
    return m_thumbView->itemSelection();
}

// Takes the position from the old view first; m_viewMode still tells which one that is and changes
// only afterwards. All modes but List use the thumbnail view, each with its own scale.
void FileListViewEx::setViewMode(int mode)
{
    const QModelIndex current = shownView()->currentIndex().siblingAtColumn(0);
    const QRect cell = shownView()->visualRect(current);
    // A cell counts as in sight if a part of it is: in a viewport 400 high, one from -20 to 10
    // does.
    const bool showsCurrent =
        cell.isValid() && cell.bottom() >= 0 && cell.top() < shownView()->viewport()->height();
    const int topRow = m_viewMode == List ? m_detailView->rowAt(0) : m_thumbView->rowAt(0);

    m_viewMode = mode;
    if (mode == List) {
        setCurrentWidget(m_detailView);
    } else {
        const ItemAppearance& appearance = MySingleton<MyThumbSettings>::instance().appearance;
        // With a thumbWidth of 200, small thumbnails are 100 wide and big ones 400.
        const double scale = mode == SmallThumbnails ? 0.5 : mode == BigThumbnails ? 2 : 1;
        setCurrentWidget(m_thumbView);
        m_thumbView->setThumbSize(int(appearance.thumbWidth * scale), int(appearance.thumbHeight * scale));
    }

    // Keep the same files in sight in the new view.
    anchorSelection(shownView(), current);
    // Comes after the anchor, because a change of the current index can itself scroll the view.
    shownView()->scrollTo(itemModel()->index(topRow, 0), QAbstractItemView::PositionAtTop);
    // The default hint scrolls only as far as needed, so the top row stays where it is if the
    // current file is already in sight. A file that was out of sight before is not brought back.
    if (showsCurrent)
        shownView()->scrollTo(current);
}

QAbstractItemView* FileListViewEx::shownView() const
{
    // The cast holds because the constructor adds only the two item views as pages.
    return static_cast<QAbstractItemView*>(currentWidget());
}

QStringList FileListViewEx::getFileList() const
{
    return m_thumbView->getFileList();
}

void FileListViewEx::sortBy(int column, Qt::SortOrder order)
{
    m_sortColumn = column;
    m_sortOrder = order;
    showSortIndicator(column, order);
    itemModel()->sort(column, order);
}

// When a list in its own order has been emptied, goes back to the remembered sort column, so that
// the next files are sorted again. While any files are left, their order stays.
void FileListViewEx::sortNewList()
{
    if (hasOwnOrder() && itemModel()->isEmpty())
        sortBy(m_sortColumn, m_sortOrder);
}

void FileListViewEx::showSortIndicator(int column, Qt::SortOrder order)
{
    for (QHeaderView* const header : {m_thumbView->header(), m_detailView->header()}) {
        // Without the blocker, setSortIndicator() would emit sortIndicatorChanged and so call
        // sortBy(). That would sort the model and overwrite the remembered column, even with -1.
        const QSignalBlocker blocker(header);
        header->setSortIndicator(column, order);
    }
}

// Leaves m_sortColumn alone, so that sortNewList() can return to it later.
void FileListViewEx::keepOrderOfAddition()
{
    showSortIndicator(-1, Qt::AscendingOrder);
    itemModel()->sort(ItemViewSettings::Unsorted);
}

bool FileListViewEx::hasOwnOrder() const
{
    // The header itself is the record: -1 stands for an order of the files' own.
    // showSortIndicator() sets both headers alike, so asking one is enough.
    return m_thumbView->header()->sortIndicatorSection() < 0;
}

QByteArray FileListViewEx::headerState() const
{
    QHeaderView* const header = m_thumbView->header();
    const QSignalBlocker blocker(header);
    const int shownColumn = header->sortIndicatorSection();
    const Qt::SortOrder shownOrder = header->sortIndicatorOrder();
    // saveState() includes the sort indicator, so the remembered column is shown for a moment;
    // otherwise a list in its own order would be saved without a sort column. The blocker keeps
    // this from sorting the list.
    header->setSortIndicator(m_sortColumn, m_sortOrder);
    const QByteArray state = header->saveState();
    header->setSortIndicator(shownColumn, shownOrder);
    return state;
}

// Signals are blocked while the state is restored, so sortBy() must follow to bring the model and
// the table's header into line. A state without a sort column falls back to the name.
void FileListViewEx::restoreHeader(const QByteArray& state)
{
    QHeaderView* const header = m_thumbView->header();
    {
        const QSignalBlocker blocker(header);
        if (!restoreHeaderState(header, state))
            header->moveSection(ItemViewSettings::Number, 0);
    }
    const bool isSorted = header->sortIndicatorSection() >= 0;
    sortBy(isSorted ? header->sortIndicatorSection() : int(ItemViewSettings::Name),
           header->sortIndicatorOrder());
}

void FileListViewEx::removeSelectedFiles()
{
    m_thumbView->removeSelectedFiles();
}

void FileListViewEx::clear()
{
    m_thumbView->clear();
}

void FileListViewEx::selectAll()
{
    // Selecting in the table is enough, since both views share the selection.
    m_detailView->selectAll();
}

void FileListViewEx::onHeaderAll()
{
    m_thumbView->onHeaderAll();
}

void FileListViewEx::onHeaderNone()
{
    m_thumbView->onHeaderNone();
}

void FileListViewEx::onHeaderCustomContextMenuRequested()
{
    QMenu menu(this);
    menu.addAction(tr("All"), this, &FileListViewEx::onHeaderAll);
    menu.addAction(tr("None"), this, &FileListViewEx::onHeaderNone);
    menu.addSeparator();
    const QVector<bool> isVisible = m_thumbView->headerSectionVisibility();
    // Section 0 gets no entry in the menu.
    for (int section = 1; section < isVisible.size(); ++section) {
        QAction* const action = menu.addAction(itemModel()->headerData(section, Qt::Horizontal).toString());
        action->setCheckable(true);
        // Set before the signal is connected, so that filling the menu does not itself show or
        // hide a section.
        action->setChecked(isVisible[section]);
        connect(action, &QAction::toggled, m_thumbView,
                [this, section](bool shows) { m_thumbView->setSectionHidden(section, !shows); });
    }
    menu.exec(QCursor::pos());
}

void FileListViewEx::onContextMenuRequested(const QPoint& position)
{
    const QMimeData* const copied = QGuiApplication::clipboard()->mimeData();
    QMenu menu(this);
    QAction* const paste = menu.addAction(tr("Paste filenames"), this, &FileListViewEx::pasteFilenames);
    paste->setEnabled(copied && copied->hasUrls());
    // Scroll areas report the position relative to their viewport, so that is what it is mapped
    // from.
    menu.exec(shownView()->viewport()->mapToGlobal(position));
}

// Gives up the sort column first, so that the pasted files are not sorted in. The clipboard is
// asked again and checked for null, since it may have changed while the menu was open.
void FileListViewEx::pasteFilenames()
{
    keepOrderOfAddition();
    if (const QMimeData* const copied = QGuiApplication::clipboard()->mimeData())
        itemModel()->addFileList(localPaths(copied));
}
