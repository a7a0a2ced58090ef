// ItemModel: which commands apply to given items, as a bit mask.
#include <algorithm>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "libtvk/api/formats.h"

namespace {

// This is 0x8000 and 0x4000 together. The list overload also sets 0x8000 for any non-empty
// selection, but 0x4000 there depends on GPS data.
const unsigned always = 0xc000;
const unsigned onVisible = 0x1;
// This is 0x80 and 0x2 together, which the list overload sets separately: 0x2 needs more than a
// lone parent entry, 0x80 needs nothing but plain files.
const unsigned onFiles = 0x82;
const unsigned onAllButParent = 0x16c;
const unsigned onPictures = 0x210;
const unsigned onEditableExif = 0x400, onEditableIptc = 0x800, onGps = 0x1000, onJpeg = 0x2000;

bool isPlainFile(const ItemData* item)
{
    return !item->isFolder() && !item->isDotDot();
}

bool isJpeg(const ItemData* item)
{
    return item->isPicture() && item->picture()->format == tvkFormatGetIndex("jpeg");
}

// Checks shared by the single-item and multi-item overloads.
const struct {
    // The bit is set if the test holds: for the one item, or for every item of a list. The lambdas
    // capture nothing, which lets them convert to plain function pointers.
    unsigned bit;
    bool (*isPossible)(const ItemData*);
} commands[] = {
    {onPictures, [](const ItemData* item) { return item->isPicture(); }},
    {onEditableExif, [](const ItemData* item) { return item->canEditEXIF(); }},
    {onEditableIptc, [](const ItemData* item) { return item->canEditIPTC(); }},
    {onGps, [](const ItemData* item) { return item->hasGPS(); }},
    {onJpeg, isJpeg},
};

}  // namespace

// Builds the mask from the basic properties, then from the table. A visible JPEG file without GPS
// data or editable metadata gets 0xc000 | 0x1 | 0x82 | 0x16c | 0x210 | 0x2000 = 0xe3ff. Null gives
// 0.
unsigned ItemModel::checkState(const ItemData* item) const
{
    if (!item)
        return 0;
    unsigned state = always | (item->isVisible() ? onVisible : 0) | (isPlainFile(item) ? onFiles : 0) |
                     (item->isDotDot() ? 0 : onAllButParent);
    for (const auto& command : commands)
        state |= command.isPossible(item) ? command.bit : 0;
    return state;
}

unsigned ItemModel::checkState(const QModelIndex& index) const
{
    return checkState(itemAt(index.row()));
}

unsigned ItemModel::checkState(const QList<QModelIndex>& indexes) const
{
    QVector<const ItemData*> items;
    // A selected row can supply one index per column, so only column 0 counts and each item is
    // taken once per row.
    for (const QModelIndex& index : indexes)
        if (index.column() == 0 && itemAt(index.row()))
            items.append(itemAt(index.row()));
    // std::all_of() is true for an empty range, so without this return an empty selection would
    // get almost every bit.
    if (items.isEmpty())
        return 0;

    const auto all = [&](const auto& isPossible) {
        return std::all_of(items.begin(), items.end(), isPossible);
    };
    const unsigned onSomeFiles = 0x2, onOnlyFiles = 0x80, onSomeGps = 0x4000, alwaysOnMany = 0x8000;
    unsigned state = alwaysOnMany;
    if (all([](const ItemData* item) { return item->isVisible() && item->isViewable(); }))
        state |= onVisible;
    // Only a selection that is just the parent entry fails this test. The parent entry together
    // with other items passes.
    if (items.size() > 1 || !items.first()->isDotDot())
        state |= onSomeFiles | onAllButParent;
    if (all(isPlainFile))
        state |= onOnlyFiles;
    if (std::any_of(items.begin(), items.end(), [](const ItemData* item) { return item->hasGPS(); }))
        state |= onSomeGps;
    for (const auto& command : commands)
        state |= all(command.isPossible) ? command.bit : 0;
    return state;
}
