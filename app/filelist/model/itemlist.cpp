/*
 * An Item reaches its file through a model index, an entry pointer, a path or a URL, and data()
 * and filename() try these in a fixed order. ItemList gathers such references from a selection,
 * from paths or URLs, or from dropped data. Drops from the same view keep their rows, while other
 * drops are reduced to URLs. ItemMimeData reports the two private formats that carry rows and
 * items within the program.
 */
#include "app/filelist/model/itemlist.h"

#include <QMimeData>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmimedata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/model/itemselection.h"

// Reads the path at once, so data must not be null. The stored path is also what makes isValid()
// true, since that function does not look at the pointer.
Item::Item(ItemData* data, bool excludeFromRows)
    : m_path(data->fullFilename()), m_data(data), m_excludeFromRows(excludeFromRows)
{
}

Item::Item(const ItemModel* model, int row, bool excludeFromRows)
    : Item(model->index(row, 0), excludeFromRows)
{
}

ItemData* Item::data() const
{
    // A persistent index follows its row when the list is sorted. Once the row is removed the
    // index turns invalid, and an Item built from an index then returns null, because its m_data
    // was never set.
    return m_index.isValid() ? static_cast<ItemData*>(m_index.data(ItemModel::ItemRole).value<void*>())
                             : m_data;
}

QString Item::filename() const
{
    // The live entry comes first so that a renamed file yields its current path, not the one
    // copied at construction.
    if (const ItemData* const item = data())
        return item->fullFilename();
    return m_url.isEmpty() ? m_path : m_url.toLocalFile();
}

ItemList::ItemList(const ItemSelection& selection, bool tagged)
    : ItemList(selection.items(ItemSelection::SelectionSelected | ItemSelection::SelectionFolders |
                               (tagged ? ItemSelection::SelectionTagged : 0u)))
{
}

ItemList::ItemList(const QList<QUrl>& urls)
{
    for (const QUrl& url : urls)
        items.append(Item(url));
}

ItemList::ItemList(const QString& path) : ItemList(QList<QUrl>{QUrl::fromLocalFile(path)}) {}

ItemList::ItemList(ItemModel* itsModel, const QMimeData* data, bool isOwnDrag)
{
    const char* const copiedFiles = "x-special/gnome-copied-files";
    // Null for a drag from another list, whose row numbers would point at the wrong files in this
    // model.
    const auto* const own = isOwnDrag ? qobject_cast<const ItemMimeData*>(data) : nullptr;
    if (own) {
        model = itsModel;
        items = own->items;
        // Rows are the fallback for a drag that carries no items. Using both would list files
        // twice.
        for (const int row : own->items.isEmpty() ? own->rows : QVector<int>())
            items.append(Item(model, row));
    } else if (data->hasFormat(copiedFiles)) {
        const QStringList lines = QString::fromUtf8(data->data(copiedFiles).constData()).split('\n');
        if (lines.first() != "copy" && lines.first() != "cut")
            return;
        for (const QString& line : lines.mid(1))
            if (!line.trimmed().isEmpty())
                items.append(Item(QUrl(line.trimmed())));
    } else {
        *this = ItemList(data->urls());
    }
}

QStringList ItemList::filenameList() const
{
    QStringList names;
    for (const Item& item : items)
        names += item.filename();
    return names;
}

bool ItemList::contains(const QString& path, bool ignoreCase) const
{
    const Qt::CaseSensitivity cases = ignoreCase ? Qt::CaseInsensitive : Qt::CaseSensitive;
    return std::any_of(items.begin(), items.end(), [&](const Item& item) {
        return item.data() && !item.data()->fullFilename().compare(path, cases);
    });
}

bool ItemMimeData::hasFormat(const QString& type) const
{
    // A private format is reported only while its vector has entries, so an empty drag does not
    // announce it.
    return (type == itemListType && !items.isEmpty()) || (type == indexListType && !rows.isEmpty()) ||
           QMimeData::hasFormat(type);
}
