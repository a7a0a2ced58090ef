// Which files of a list show, and in which order.
#include <QRegExp>

#include "customorder.h"
#include "itemdata.h"
#include "itemmodel.h"
#include "itemsort.h"
#include "mythumbsettings.h"

// Turns the chosen view into the bits that ItemData::check() tests. Audio, Movies and Tagged have
// to stay single bits here, because check() compares the whole filter with each of these for
// equality.
unsigned ItemModel::flagsOf(ItemViewSettings::FilterType type)
{
    // Lacks 0x100, 0x400 and 0x800, which leaves out ".." and both custom extension lists. The bit
    // of FilterTaggedOnly is in it, but has no effect in such a mix.
    const unsigned allButParent = 0xf2ff;
    const unsigned custom = MySingleton<MyThumbSettings>::instance().viewSettings.customFilter;
    switch (type) {
        case ItemViewSettings::Images:
            return ItemData::FilterImages;
        case ItemViewSettings::Movies:
            return ItemData::FilterMovies;
        case ItemViewSettings::Audio:
            return ItemData::FilterAudio;
        case ItemViewSettings::Archives:
            return ItemData::FilterArchives;
        case ItemViewSettings::Custom:
            return custom;
        case ItemViewSettings::Tagged:
            return ItemData::FilterTaggedOnly;
        case ItemViewSettings::ImagesAndFolders:
            return ItemData::FilterImages | ItemData::FilterFolders;
        case ItemViewSettings::MoviesAndFolders:
            return ItemData::FilterMovies | ItemData::FilterFolders;
        case ItemViewSettings::AudioAndFolders:
            return ItemData::FilterAudio | ItemData::FilterFolders;
        case ItemViewSettings::ArchivesAndFolders:
            return ItemData::FilterArchives | ItemData::FilterFolders;
        default:
            // The parent entry follows the custom filter even here: 0xf2ff becomes 0xf3ff if that
            // filter includes it.
            return allButParent | (custom & ItemData::FilterParentEntry);
    }
}

bool ItemModel::passes(const ItemData& item) const
{
    return item.check(m_filterFlags, m_recognizeByExt) && (!m_extraFilter || m_extraFilter(item));
}

void ItemModel::filterList()
{
    m_visibleItems.clear();
    for (ItemData* const item : qAsConst(m_allItems)) {
        // Has to precede numberRows(), so that an item that is filtered out keeps -1 and not its
        // former row.
        item->row = -1;
        if (passes(*item))
            m_visibleItems.append(item);
    }
    sortItems(m_visibleItems);
    numberRows();
}

void ItemModel::filterAgain()
{
    stopThread(false);
    // Must come before filterList(), which replaces the very m_visibleItems that are written as
    // the custom order.
    saveCustomOrder();
    beginResetModel();
    filterList();
    endResetModel();
    startThread();
}

void ItemModel::reset()
{
    beginResetModel();
    endResetModel();
}

void ItemModel::setFilter(unsigned flags)
{
    m_filterFlags = flags;
    filterAgain();
}

void ItemModel::setFilterMethod(ItemViewSettings::FilterType type)
{
    setFilter(flagsOf(type));
}

void ItemModel::setFilterMethod(ItemViewSettings::FilterType type, int rating, int mode, int colour)
{
    // Assigned directly because setFilter() would filter the list once here and the next call
    // would do it again.
    m_filterFlags = flagsOf(type);
    setFilterRatingOrColour(rating, mode, colour);
}

// There is a single extra filter, so a pattern, a rating and the filter list replace one another;
// setFilter(unsigned) leaves it in force. An empty pattern removes it.
void ItemModel::setFilter(const QString& pattern)
{
    const unsigned places = MySingleton<MyThumbSettings>::instance().searchFlags;
    m_extraFilter = nullptr;
    if (!pattern.isEmpty()) {
        // The places to search are copied, so a later change of that setting counts from the next
        // pattern on. Names are searched in any case and come first; metadata is looked at only if
        // the name did not match.
        m_extraFilter = [expression = QRegExp(pattern, Qt::CaseInsensitive),
                         places](const ItemData& item) mutable {
            return expression.indexIn(item.filename()) >= 0 ||
                   (places & SearchIptc && item.searchInIPTC(expression)) ||
                   (places & SearchXmp && item.searchInXMP(expression)) ||
                   (places & SearchEmbeddedComments && expression.indexIn(item.embeddedComment()) >= 0) ||
                   (places & SearchComments && expression.indexIn(item.comment) >= 0);
        };
    }
    filterAgain();
}

void ItemModel::setFilterRating(int type, int rating)
{
    // Unrated files have rating 0, so atMost lets them through, unlike upTo in
    // setFilterRatingOrColour().
    enum { any, atMost, exactly, atLeast };
    m_extraFilter = [type, rating](const ItemData& item) {
        return type == any || (type == atMost && item.rating() <= rating) ||
               (type == exactly && item.rating() == rating) || (type == atLeast && item.rating() >= rating);
    };
    filterAgain();
}

// An item has to match both rating and colour; -1 accepts any. Rating 0 finds the unrated files
// whatever the mode, and a negative mode switches off a rating above 0. With rating 3, upTo shows
// 1 to 3 and atLeast shows 3 to 5.
void ItemModel::setFilterRatingOrColour(int rating, int mode, int colour)
{
    const int any = -1;
    enum { upTo, exactly, atLeast };
    const auto hasRating = [rating, mode](int found) {
        if (rating == any || (rating > 0 && mode < 0))
            return true;
        if (rating <= 0 || mode == exactly)
            return found == rating;
        return mode == upTo ? found >= 1 && found <= rating : mode == atLeast && found >= rating;
    };
    m_extraFilter = [hasRating, colour](const ItemData& item) {
        return hasRating(item.rating()) && (colour == any || item.colourLabel() == colour);
    };
    filterAgain();
}

void ItemModel::addFilter(ModelFilter* filter)
{
    // Bare pointers are stored here and copied into the extra filter, so a filter has to live
    // until removeFilter() was called for it.
    m_filters.append(filter);
    applyFilterList();
}

void ItemModel::removeFilter(ModelFilter* filter)
{
    m_filters.removeOne(filter);
    applyFilterList();
}

void ItemModel::applyFilterList()
{
    // Filters of one kind are alternatives, different kinds must all agree. With two filters of
    // kind 1 and one of kind 2, an item needs either of the first two and also the third. Without
    // filters the map stays empty and everything passes.
    m_extraFilter = [filters = m_filters](const ItemData& item) {
        QMap<int, bool> passes;  // by kind
        for (const ModelFilter* const filter : filters)
            passes[filter->kind] |= filter->check(item);
        return !passes.values().contains(false);
    };
    filterAgain();
}

void ItemModel::sortItems(QVector<ItemData*>& items) const
{
    switch (m_viewSettings->sort) {
        case ItemViewSettings::Unsorted:
        case ItemViewSettings::KeepRole:
            return;
        case ItemViewSettings::CustomOrder:
            if (m_listMode == ListsFolder)
                applyCustomOrder(m_currentFolder, *m_viewSettings, items);
            return;
        default:
            ItemSort::sort(items, *m_viewSettings);
    }
}

void ItemModel::sortVisible()
{
    rearrange([this] { sortItems(m_visibleItems); });
}

void ItemModel::rearrange(const std::function<void()>& change)
{
    // Without the hint a selection is carried along cell by cell, which takes seconds in a long list.
    emit layoutAboutToBeChanged({}, VerticalSortHint);
    // Keeps the old order to translate persistent indexes: if the item of row 5 moves to row 2,
    // old[5]->row is 2 after numberRows(). The change may therefore only reorder the items, not
    // add or remove any.
    const QVector<ItemData*> old = m_visibleItems;
    change();
    numberRows();
    const QModelIndexList before = persistentIndexList();
    QModelIndexList after;
    for (const QModelIndex& index : before)
        after.append(this->index(old[index.row()]->row, index.column()));
    changePersistentIndexList(before, after);
    emit layoutChanged({}, VerticalSortHint);
}

void ItemModel::sort(int column, Qt::SortOrder order)
{
    stopThread(false);
    // Has to run while the settings still say CustomOrder; once the new column is assigned,
    // nothing would be written.
    saveCustomOrder();
    if (column != ItemViewSettings::KeepRole) {
        m_viewSettings->sort = column;
        m_viewSettings->sortOrder = order;
    }
    if (count())
        sortVisible();
    startThread();
}

void ItemModel::saveCustomOrder()
{
    if (m_customOrderModified && m_viewSettings->sort == ItemViewSettings::CustomOrder &&
        m_listMode == ListsFolder)
        writeCustomOrder(m_currentFolder, m_visibleItems);
    // Cleared even if nothing was written, so that a change made under another sorting is not
    // saved later by mistake.
    m_customOrderModified = false;
}
