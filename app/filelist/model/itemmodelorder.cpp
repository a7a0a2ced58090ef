// ItemModel: filtering and sorting.
#include <QMap>
#include <QSet>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/order/customorder.h"
#include "app/filelist/order/itemsort.h"
#include "app/filelist/settings/mythumbsettings.h"

namespace {

// Reorders items, a subset of all, to match the order of all.
void takeOrderOf(const QVector<ItemData*>& all, QVector<ItemData*>& items)
{
    // As items is a subset of all, equal sizes mean equal content, so the order can simply be
    // copied.
    if (items.size() == all.size()) {
        items = all;
        return;
    }
    // The set must be complete before the copy below overwrites items. Each wanted item occurs
    // once in all, so the copy fills items exactly.
    const QSet<ItemData*> wanted(items.cbegin(), items.cend());
    std::copy_if(all.begin(), all.end(), items.begin(),
                 [&](ItemData* item) { return wanted.contains(item); });
}

}  // namespace

unsigned ItemModel::flagsOf(ItemViewSettings::FilterType type)
{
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
            // For the types not listed above, the custom filter decides just whether the parent
            // entry is shown.
            return allButParent | (custom & ItemData::FilterParentEntry);
    }
}

// The filter flags decide first. A text pattern then needs one match, in the file name or in a
// place enabled in the search settings; an empty pattern matches everything.
bool ItemModel::passes(const ItemData& item) const
{
    if (!item.check(m_filterFlags, m_recognizeByExt))
        return false;
    const unsigned places = MySingleton<MyThumbSettings>::instance().searchFlags;
    return m_pattern.isEmpty() || m_pattern.isFoundIn(item.filename()) ||
           (places & SearchIptc && item.searchInIPTC(m_pattern)) ||
           (places & SearchXmp && item.searchInXMP(m_pattern)) ||
           (places & SearchEmbeddedComments && m_pattern.isFoundIn(item.embeddedComment())) ||
           (places & SearchComments && m_pattern.isFoundIn(item.comment));
}

// Rebuilds the visible rows from m_allItems, in that order. Rejected items keep row -1, which
// other methods read as hidden. Nothing is signalled to views, so callers wrap this in a model
// reset.
void ItemModel::showOnly(const Test& isWanted)
{
    m_visibleItems.clear();
    for (ItemData* const item : qAsConst(m_allItems)) {
        item->row = -1;
        item->setVisible(true);
        if (isWanted(*item))
            m_visibleItems.append(item);
    }
    numberRows();
}

void ItemModel::filterList(const Test& alsoWanted)
{
    // Tells whether an extra test is in force. An empty std::function converts to false.
    m_isNarrowed = bool(alsoWanted);
    showOnly([&](const ItemData& item) { return passes(item) && (!alsoWanted || alsoWanted(item)); });
    sortItems(m_visibleItems);
    // showOnly() numbered the rows before sorting, so they must be numbered again.
    numberRows();
}

// The extra test is not stored, so the next call without one drops it.
void ItemModel::filterAgain(const Test& alsoWanted)
{
    resetRows([&] { filterList(alsoWanted); });
}

// The frame for changes that replace the visible rows. The custom order is saved first, since it
// is written from the rows that the change discards. A reset invalidates persistent indexes and
// thus selections; rearrange() keeps them.
void ItemModel::resetRows(const std::function<void()>& change)
{
    stopThread(false);
    saveCustomOrder();
    beginResetModel();
    change();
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
    // Set directly, because setFilter() would rebuild the list once more before the rating is
    // applied.
    m_filterFlags = flagsOf(type);
    setFilterRatingOrColour(rating, mode, colour);
}

void ItemModel::setFilter(const QString& pattern)
{
    m_pattern = TextPattern(pattern);
    filterAgain();
}

void ItemModel::setFilterRating(int type, int rating)
{
    enum { any, atMost, exactly, atLeast };
    filterAgain([type, rating](const ItemData& item) {
        return type == any || (type == atMost && item.rating() <= rating) ||
               (type == exactly && item.rating() == rating) || (type == atLeast && item.rating() >= rating);
    });
}

// For rating 3, the modes accept 1 to 3, exactly 3, or 3 and above, so unrated items fail "up to".
// A rating of 0 matches only items with 0, whatever the mode. -1 accepts any rating or colour, as
// does a negative mode with a positive rating.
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
    filterAgain([hasRating, colour](const ItemData& item) {
        return hasRating(item.rating()) && (colour == any || item.colourLabel() == colour);
    });
}

// Keeps just the pointer, so a filter has to stay alive until it is removed or checkContent()
// clears the list.
void ItemModel::addFilter(ModelFilter* filter)
{
    m_filters.append(filter);
    applyFilterList();
}

void ItemModel::removeFilter(ModelFilter* filter)
{
    m_filters.removeOne(filter);
    applyFilterList();
}

// Filters of the same kind are alternatives, while different kinds must all be met: with A and B
// of one kind and C of another, an item needs (A or B) and C. Without filters every item passes.
void ItemModel::applyFilterList()
{
    const auto passesAll = [this](const ItemData& item) {
        QMap<int, bool> passes;  // by kind
        for (const ModelFilter* const filter : qAsConst(m_filters))
            passes[filter->kind] |= filter->check(item);
        return !passes.values().contains(false);
    };
    m_isNarrowed = true;
    resetRows([&] { showOnly(passesAll); });
}

bool ItemModel::sortsByFacts() const
{
    const int role = m_viewSettings->sort;
    return role == ItemViewSettings::Size || role == ItemViewSettings::ModifiedDate ||
           role == ItemViewSettings::CreatedDate;
}

// Works on any list of the model's items, not just the visible ones: move() passes all of them.
// Nothing is renumbered here, so the caller must do that for visible rows.
void ItemModel::sortItems(QVector<ItemData*>& items) const
{
    switch (m_viewSettings->sort) {
        case ItemViewSettings::KeepRole:
            return;
        case ItemViewSettings::Unsorted:
            return takeOrderOf(m_allItems, items);
        case ItemViewSettings::Number:
            takeOrderOf(m_allItems, items);
            if (sortOrder() == Qt::DescendingOrder && !items.isEmpty())
                std::reverse(items.begin() + items.first()->isDotDot(), items.end());
            return;
        case ItemViewSettings::CustomOrder:
            // A custom order belongs to a single folder, so in trees and archives the list stays
            // as it is.
            if (m_listMode == ListsFolder)
                applyCustomOrder(m_currentFolder, *m_viewSettings, items);
            return;
    }
    // Changed in a copy: within one folder, sorting by folder falls back to the name, while the
    // chosen role stays stored.
    ItemViewSettings settings = *m_viewSettings;
    if (settings.sort == ItemViewSettings::Folder && m_listMode == ListsFolder)
        settings.sort = ItemViewSettings::Name;
    ItemSort::sort(items, settings);
}

void ItemModel::sortTheList()
{
    saveCustomOrder();  // sorting reads it
    rearrange([this] { sortItems(m_visibleItems); });
}

// The callback may only reorder m_visibleItems, not add or remove items. Each persistent index is
// moved from its old row through the item to the new row: if the item of row 2 is now in row 5,
// index (2, c) becomes (5, c).
void ItemModel::rearrange(const std::function<void()>& change)
{
    // Without the hint, Qt remaps the selection cell by cell, which takes seconds in a long list.
    emit layoutAboutToBeChanged({}, VerticalSortHint);
    const QVector<ItemData*> old = m_visibleItems;
    change();
    // Must come before the mapping below, which reads the new row from each item.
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
    // Has to run before the role changes, as it writes only while the role is still CustomOrder.
    saveCustomOrder();
    // KeepRole sorts again by the present role and direction.
    if (column != ItemViewSettings::KeepRole) {
        m_viewSettings->sort = column;
        m_viewSettings->sortOrder = order;
    }
    if (count())
        sortTheList();
    startThread();
}

// Writes the order of the visible items, so it has to be called before rows are hidden or
// replaced. The flag is cleared even if nothing was written, so an order made in a tree or archive
// is not kept.
void ItemModel::saveCustomOrder()
{
    if (m_customOrderModified && m_viewSettings->sort == ItemViewSettings::CustomOrder &&
        m_listMode == ListsFolder)
        writeCustomOrder(m_currentFolder, m_visibleItems);
    m_customOrderModified = false;
}
