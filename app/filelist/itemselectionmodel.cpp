/*
 * Adds row-based navigation and bulk selection to Qt's selection model for the file list. Moves go
 * through setCurrentIndex(), while getNext() only finds a candidate item and changes nothing. The
 * bulk selections share selectRows(), which turns a test on items into row ranges. Rows, items and
 * paths are translated by m_model, and selections are built from column 0.
 */
#include "itemselectionmodel.h"

#include <QRandomGenerator>
#include <algorithm>

#include "../core/fileformat.h"
#include "../core/fileinfo.h"
#include "itemdata.h"
#include "itemmodel.h"

ItemSelectionModel::ItemSelectionModel(ItemModel* model, QObject* parent)
    : QItemSelectionModel(model, parent), m_model(model)
{
    // Repeats Qt's index-based signal as one that carries the row and the model's check state.
    connect(this, qOverload<const QModelIndex&, const QModelIndex&>(&QItemSelectionModel::currentChanged),
            this, [this](const QModelIndex& current) {
                emit currentChanged(current.row(), m_model->checkState(current));
            });
}

ItemData* ItemSelectionModel::currentItem() const
{
    return m_model->itemAt(currentIndex());
}

QString ItemSelectionModel::currentFilename() const
{
    const ItemData* const item = currentItem();
    return item ? item->fullFilename() : QString();
}

ItemData* ItemSelectionModel::get(const QString& path) const
{
    // Tries the current item first, which saves looking the path up in the model.
    return currentFilename() == path ? currentItem() : m_model->itemAt(m_model->index(path).row());
}

void ItemSelectionModel::setCurrentIndex(int row)
{
    setCurrentIndex(m_model->index(row, 0), SelectCurrent);
}

bool ItemSelectionModel::setCurrentFilename(const QString& path)
{
    // An empty path is refused here, before get() could compare it with the empty name that stands
    // for no current item.
    const ItemData* const item = path.isEmpty() ? nullptr : get(path);
    if (!item)
        return false;
    const bool isCurrent = item == currentItem();
    // The clearing flag is passed only if the current item changes.
    setCurrentIndex(m_model->index(item),
                    isCurrent ? SelectCurrent : ClearAndSelect | QItemSelectionModel::Current);
    return true;
}

void ItemSelectionModel::selectFirstItem()
{
    for (const ItemData* const item : m_model->visibleItems())
        if (!item->isFolder() && !item->isDotDot())
            return setCurrentIndex(item->row);
}

QList<QModelIndex> ItemSelectionModel::selectedIndexes() const
{
    // Collects one index per row from the ranges that start in column 0. Ranges come in selection
    // order and may overlap: 4-5 and 1-4 give 4, 5, 1, 2, 3, 4, which sorting and unique() turn
    // into 1 to 5.
    QVector<int> rows;
    for (const QItemSelectionRange& range : selection())
        for (int row = range.top(); range.left() == 0 && row <= range.bottom(); ++row)
            rows.append(row);
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    QList<QModelIndex> indexes;
    for (const int row : qAsConst(rows))
        indexes.append(m_model->index(row, 0));
    return indexes;
}

ItemData* ItemSelectionModel::getNext(Direction direction, unsigned filter, bool wrap) const
{
    const int count = m_model->count();
    if (direction == Current || !count)
        return currentItem();
    const int step = direction == Last || direction == Previous ? -1 : 1;
    int row = direction == First ? 0 : direction == Last ? count - 1 : currentIndex() + step;
    // With 5 rows and row 2 current, bounded(4) gives 0 to 3 and so row 3, 4, 0 or 1. Without a
    // current item, row 0 is the one left out.
    if (direction == Random && count > 1)  // any but the current one
        row = (qMax(currentIndex(), 0) + 1 + QRandomGenerator::global()->bounded(count - 1)) % count;
    else if (direction == Random)
        row = 0;
    const bool readsDocuments = TVK::isPDFSupported();
    // Visits at most count rows, so a wrapping search ends after one round, which may come back to
    // the current item. A random start also goes on row by row until an item passes.
    for (int seen = 0; seen < count; ++seen, row += step) {
        // With 5 rows, 5 becomes 0 and -1 becomes 4. Without wrapping, a row beyond either end has
        // no item, and the search ends.
        if (wrap)
            row = (row + count) % count;
        ItemData* const item = m_model->itemAt(row);
        if (!item)
            return nullptr;
        if (item->check(filter, false) && (readsDocuments || item->fileFormat() != KindPostScript))
            return item;
    }
    return nullptr;
}

void ItemSelectionModel::previousFile()
{
    if (currentIndex() > 0)
        setCurrentIndex(currentIndex() - 1);
}

void ItemSelectionModel::nextFile()
{
    if (currentIndex() >= 0 && currentIndex() < m_model->count() - 1)
        setCurrentIndex(currentIndex() + 1);
}

void ItemSelectionModel::firstFile()
{
    if (m_model->count())
        setCurrentIndex(0);
}

void ItemSelectionModel::lastFile()
{
    if (m_model->count())
        setCurrentIndex(m_model->count() - 1);
}

void ItemSelectionModel::selectAll(bool toggles)
{
    if (!m_model->count())
        return;
    // first is 1 if the list starts with the ".." item, which is neither selected nor counted.
    // With ".." and 9 others, last is 9, and toggling clears the selection when 9 + 1 - 1 = 9 rows
    // are selected.
    const int first = m_model->itemAt(0)->isDotDot(), last = m_model->count() - 1;
    if (toggles && selectedIndexes().size() == last + 1 - first)
        clear();
    else if (first <= last)
        select(QItemSelection(m_model->index(first, 0), m_model->index(last, 0)), SelectCurrent);
}

void ItemSelectionModel::invertSelection()
{
    // Unlike selectAll(), this includes the ".." row.
    if (m_model->count())
        select(QItemSelection(m_model->index(0, 0), m_model->index(m_model->count() - 1, 0)), Toggle);
}

template <class Wanted>
void ItemSelectionModel::selectRows(const Wanted& wanted)
{
    QItemSelection rows;
    for (const ItemData* const item : m_model->visibleItems()) {
        if (!wanted(*item))
            continue;
        const QModelIndex index = m_model->index(item);
        // Joins neighbouring rows into one range: rows 2, 3, 4 and 7 become 2-4 and 7. This keeps
        // the selection short when many files match.
        if (!rows.isEmpty() && rows.last().bottom() == item->row - 1)
            rows.last() = QItemSelectionRange(rows.last().topLeft(), index);
        else
            rows.append(QItemSelectionRange(index));
    }
    clear();
    select(rows, Select);
}

void ItemSelectionModel::selectAllImages()
{
    selectRows([](const ItemData& item) { return item.isPicture(); });
}

void ItemSelectionModel::selectAllFiles()
{
    selectRows([](const ItemData& item) { return !item.isFolder() && !item.isDotDot(); });
}

void ItemSelectionModel::selectTagged()
{
    selectRows([](const ItemData& item) { return item.isTagged(); });
    const QList<QModelIndex> selected = selectedIndexes();
    // NoUpdate moves the current index without touching the selection just made.
    if (!selected.isEmpty())
        setCurrentIndex(selected.first(), NoUpdate);
}
