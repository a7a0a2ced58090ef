/*
 * Keeps the selection in whole rows and moves the current file through the list. Selecting calls
 * end in the override of select, which widens them to rows, and selectedIndexes reads them back as
 * one index per row. selectRows does the work for the slots that choose files by a property.
 * getNext searches from the current file without changing anything, so its caller has to set the
 * result.
 */
#include "app/filelist/model/itemselectionmodel.h"

#include <QRandomGenerator>
#include <algorithm>

#include "app/core/bridge/fileinfo.h"
#include "app/core/settings/fileformat.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"

ItemSelectionModel::ItemSelectionModel(ItemModel* model, QObject* parent)
    : QItemSelectionModel(model, parent), m_model(model)
{
    // Turns the base class's signal into the one with a row number, which is -1 for an invalid
    // index.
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
    return currentFilename() == path ? currentItem() : m_model->itemAt(m_model->index(path).row());
}

// The base class can expand ranges to rows too, but takes quadratic time.
void ItemSelectionModel::select(const QItemSelection& selection, SelectionFlags command)
{
    QVector<QPair<int, int>> spans;
    for (const QItemSelectionRange& range : selection)
        if (range.isValid())
            spans.append({range.top(), range.bottom()});
    std::sort(spans.begin(), spans.end());
    QItemSelection rows;
    // Joins spans that overlap or touch: rows 5-6, 2-3 and 4 are sorted and become the single
    // range 2-6. qMax is for nested spans: 1-9 followed by 2-3 still ends at 9.
    for (int i = 0; i < spans.size();) {
        auto [first, last] = spans[i];
        for (++i; i < spans.size() && spans[i].first <= last + 1; ++i)
            last = qMax(last, spans[i].second);
        rows.select(m_model->index(first, 0), m_model->index(last, m_model->columnCount() - 1));
    }
    // The ranges already cover the full width, so Rows is removed to spare the base class the
    // expansion. Empty rows are passed on too, since the command may contain Clear.
    QItemSelectionModel::select(rows, command & ~Rows);
}

void ItemSelectionModel::setCurrentIndex(int row)
{
    setCurrentIndex(m_model->index(row, 0), SelectCurrent);
}

bool ItemSelectionModel::setCurrentFilename(const QString& path)
{
    const ItemData* const item = path.isEmpty() ? nullptr : get(path);
    if (!item)
        return false;
    const bool isCurrent = item == currentItem();
    // Another file replaces the selection; the current one is selected without clearing first.
    // Current needs its qualifier because Direction has a Current too.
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
    QVector<int> rows;
    for (const QItemSelectionRange& range : selection())
        for (int row = range.top(); range.left() == 0 && row <= range.bottom(); ++row)
            rows.append(row);
    std::sort(rows.begin(), rows.end());
    // std::unique drops adjacent duplicates, hence the sort before it.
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
    // With 5 files, current row 3 and a random 2 the row is (3 + 1 + 2) % 5 = 1. The offset is 1
    // to count - 1, so it cannot lead back to row 3.
    if (direction == Random && count > 1)  // any but the current one
        row = (qMax(currentIndex(), 0) + 1 + QRandomGenerator::global()->bounded(count - 1)) % count;
    else if (direction == Random)
        row = 0;
    const bool readsDocuments = TVK::isPDFSupported();
    // Visits a row at most once. With wrap, Next from row 2 of 5 tries 3, 4, 0, 1 and finally 2,
    // so the current file can be the result. Without wrap, a null item past either end stops the
    // search.
    for (int seen = 0; seen < count; ++seen, row += step) {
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
    // With ".." in row 0 of 10 rows, first is 1 and last 9, so toggling compares with 9 selected
    // rows. A list of just ".." has first > last and nothing to select.
    const int first = m_model->itemAt(0)->isDotDot(), last = m_model->count() - 1;
    if (toggles && selectedIndexes().size() == last + 1 - first)
        clear();
    else if (first <= last)
        select(QItemSelection(m_model->index(first, 0), m_model->index(last, 0)), SelectCurrent);
}

// If rows 0, 1 and 3 of 5 are wanted, end stops at 2 and then at 4, which gives the ranges 0-1 and
// 3-3; ++end steps over the unwanted row. clearSelection keeps the current index, unlike clear.
template <class Wanted>
void ItemSelectionModel::selectRows(const Wanted& wanted)
{
    QItemSelection rows;
    for (int first = 0, end = 0; first < m_model->count(); first = ++end) {
        while (end < m_model->count() && wanted(*m_model->itemAt(end)))
            ++end;
        if (end > first)
            rows.select(m_model->index(first, 0), m_model->index(end - 1, 0));
    }
    clearSelection();
    select(rows, Select);
}

void ItemSelectionModel::invertSelection()
{
    std::vector<bool> isSelected(size_t(m_model->count()));
    for (const QModelIndex& index : selectedIndexes())
        isSelected[size_t(index.row())] = true;
    selectRows([&](const ItemData& item) { return !isSelected[size_t(item.row)]; });
}

void ItemSelectionModel::selectAllImages()
{
    clear();
    selectRows([](const ItemData& item) { return item.isPicture(); });
}

void ItemSelectionModel::selectAllFiles()
{
    clear();
    selectRows([](const ItemData& item) { return !item.isFolder() && !item.isDotDot(); });
}

void ItemSelectionModel::selectTagged()
{
    clear();
    selectRows([](const ItemData& item) { return item.isTagged(); });
    const QList<QModelIndex> selected = selectedIndexes();
    // clear has removed the current index. NoUpdate sets a new one without touching the selection.
    if (!selected.isEmpty())
        setCurrentIndex(selected.first(), NoUpdate);
}
