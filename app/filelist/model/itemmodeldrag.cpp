// ItemModel: drag and drop.
#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmimedata.h"
#include "app/filelist/model/itemmodel.h"

namespace {

// Entries inside an archive have no URL.
QList<QUrl> urlsOf(const QVector<Item>& items)
{
    QList<QUrl> urls;
    // An item without data counts as a normal file. Skipped archive entries make the URL list
    // shorter than the item list, so positions in the two need not match.
    for (const Item& item : items)
        if (!item.data() || item.data()->archivePath().isEmpty())
            urls.append(QUrl::fromLocalFile(item.filename()));
    return urls;
}

}  // namespace

// Carries the items themselves besides their URLs. An item that has no row, or is excluded from
// rows, still goes into items but not into rows, so the two lists can differ in length.
QMimeData* ItemModel::mimeData(const ItemList& list) const
{
    auto* const data = new ItemMimeData;
    for (const Item& item : list.items) {
        if (!item.isValid())
            continue;
        data->items.append(item);
        if (item.row() >= 0 && !item.excludeFromRows())
            data->rows.append(item.row());
    }
    data->setUrls(urlsOf(data->items));
    // The payload is empty, so a receiver can learn something only from the presence of this
    // format.
    if (MySingleton<GeneralSettings>::instance().dropLink)
        data->setData("pexolt/dummy", {});
    return data;
}

// Works from a view's selection, taking column 0 so that a fully selected row is dragged once.
// Unlike the overload for ItemList, it fills rows and the URLs but leaves data->items empty.
QMimeData* ItemModel::mimeData(const QModelIndexList& indexes) const
{
    auto* const data = new ItemMimeData;
    QVector<Item> items;
    for (const QModelIndex& index : indexes) {
        if (!index.isValid() || index.column() != 0)
            continue;
        items.append(Item(index));
        data->rows.append(index.row());
    }
    data->setUrls(urlsOf(items));
    return data;
}

QStringList ItemModel::mimeTypes() const
{
    return {"text/uri-list"};
}

// Only tells whether the drop is acceptable and touches neither the files nor the list. Qt passes
// column -1 for a drop that is not between or beside cells, hence the test for at most 0.
bool ItemModel::dropMimeData(const QMimeData* data, Qt::DropAction action, int, int column,
                             const QModelIndex&)
{
    return action == Qt::IgnoreAction || (data->hasUrls() && column <= 0);
}

Qt::DropActions ItemModel::supportedDropActions() const
{
    return Qt::CopyAction | Qt::MoveAction;
}
