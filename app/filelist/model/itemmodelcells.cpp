// ItemModel: indexes, cell data, headers and flags.
#include <QIcon>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemcolumns.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/settings/mydelegatesettings.h"
#include "app/filelist/settings/mythumbsettings.h"

namespace {

typedef ItemViewSettings View;

bool isDate(int column)
{
    return column == View::ModifiedDate || column == View::CreatedDate || column == View::ExifDateTaken ||
           column == View::ExifDateModified;
}

QVariant displayValue(const ItemData& item, int column)
{
    // The row number is the one column that columnText() leaves out.
    if (column == View::Number)
        return item.row;
    const QString text = columnText(item, column);
    const bool isNumber =
        column == View::Width || column == View::Height || column == View::Dpi || column == View::ExifIso;
    // Numeric columns return an int, so "300" becomes 300. An unknown value stays an empty text,
    // because converting it would show 0.
    return isNumber && !text.isEmpty() ? QVariant(text.toInt()) : QVariant(text);
}

QString tooltip(const ItemData& item, int count)
{
    // Tooltips follow the global settings, even in a model that was given settings of its own.
    const ItemViewSettings& settings = MySingleton<MyThumbSettings>::instance().viewSettings;
    if (!settings.useTooltips)
        return {};
    // The empty tag forces rich text; Qt would otherwise show the HTML escapes literally.
    return item.getTooltipsText(item.row, count, settings.tooltips).replace('\n', "<br>") + "<b></b>";
}

QVariant formatColour(const ItemData& item, bool isBackground)
{
    const ItemAppearance& appearance = MySingleton<MyThumbSettings>::instance().appearance;
    if (!appearance.useFormatColor)
        return {};
    const MyDelegateSettings::ItemColor color = MyDelegateSettings::getItemColor(-1, item, appearance);
    const QColor& wanted = isBackground ? color.back : color.fore;
    // An invalid colour becomes an empty variant, which leaves the choice to the view's own
    // palette.
    return wanted.isValid() ? QVariant(wanted) : QVariant();
}

}  // namespace

int ItemModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : ItemViewSettings::ColumnCount;
}

QModelIndex ItemModel::index(int row, int column, const QModelIndex& parent) const
{
    // The index stores no pointer, just row and column, so data() has to look up the entry by row
    // each time. hasIndex() rejects positions outside the table, and any parent, as the list is
    // flat.
    return hasIndex(row, column, parent) ? createIndex(row, column) : QModelIndex();
}

// Searches row by row and compares case-sensitively. If a file is listed twice the first row wins,
// and a file hidden by the filter is not found.
QModelIndex ItemModel::index(const QString& path) const
{
    for (const ItemData* const item : m_visibleItems)
        if (item->fullFilename() == path)
            return index(item->row, 0);
    return {};
}

QModelIndex ItemModel::index(const ItemData* item) const
{
    // A hidden entry may still hold an old row number, so the row counts only if this very entry
    // is found there. itemAt() returns null for a row out of range. The item itself must still
    // exist, since its row is read.
    return item && itemAt(item->row) == item ? index(item->row, 0) : QModelIndex();
}

bool ItemModel::hasChildren(const QModelIndex& parent) const
{
    return !parent.isValid() && count() > 0;
}

QVariant ItemModel::data(const QModelIndex& index, int role) const
{
    // An invalid index has row -1, for which itemAt() returns null, so it ends in the empty
    // variant below.
    ItemData* const item = itemAt(index.row());
    if (!item)
        return {};
    const int column = index.column();
    switch (role) {
        case Qt::DisplayRole:
            return displayValue(*item, column);
        case Qt::DecorationRole:
            return column == View::Name ? QVariant(item->icon()) : QVariant();
        case Qt::EditRole:
            // Returns the file name whatever the column, whereas setData() accepts an edited text
            // in the name column alone.
            return item->filename();
        case Qt::ToolTipRole:
            return tooltip(*item, count());
        case Qt::TextAlignmentRole:
            return column == View::Size ? QVariant(Qt::AlignRight | Qt::AlignVCenter) : QVariant();
        case Qt::BackgroundRole:
        case Qt::ForegroundRole:
            return formatColour(*item, role == Qt::BackgroundRole);
        case Qt::CheckStateRole:
            return column == View::Tag ? QVariant(item->isTagged() ? Qt::Checked : Qt::Unchecked)
                                       : QVariant();
        case ItemRole:
            // Item::data() reads this back with value<void*>() and casts it to ItemData, so the
            // type stored here must remain void*.
            return QVariant::fromValue<void*>(item);
        case FolderRole:
            return item->pathname();
        default:
            return {};
    }
}

bool ItemModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    ItemData* const item = itemAt(index.row());
    if (!item)
        return false;
    if (role == Qt::EditRole)  // a rating that was typed must not become the file's name
        return index.column() == View::Name && rename(index, value.toString());
    // The one other change accepted is the check box in the tag column.
    if (role != Qt::CheckStateRole || index.column() != View::Tag)
        return false;
    // Anything but Qt::Checked, including a partial check, removes the tag.
    item->setTagged(value.toInt() == Qt::Checked);
    emitDataChanged(item->row);
    emit tagChanged();
    return true;
}

QVariant ItemModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    switch (role) {
        case Qt::DisplayRole:
            return columnTitle(section);
        case Qt::TextAlignmentRole:
            if (section == View::Size)
                return Qt::AlignRight;
            // Other columns go on to the base class, as do the roles not handled here.
            break;
        case Qt::InitialSortOrderRole:  // new files first
            return isDate(section) ? Qt::DescendingOrder : Qt::AscendingOrder;
    }
    return QAbstractItemModel::headerData(section, orientation, role);
}

Qt::ItemFlags ItemModel::flags(const QModelIndex& index) const
{
    // Views ask for the flags of an invalid index to learn whether the empty area accepts drops.
    if (!index.isValid())
        return Qt::ItemIsDropEnabled;  // between the rows
    const ItemData* const item = itemAt(index.row());
    if (!item)
        return {};
    const Qt::ItemFlags flags = Qt::ItemIsSelectable | Qt::ItemIsEnabled;
    switch (index.column()) {
        case View::Name:
            // Dragging starts from the name column only. A drop onto a row is offered just for
            // folders, and in-place renaming depends on the entry.
            return flags | Qt::ItemIsDragEnabled |
                   (item->isEditable() ? Qt::ItemIsEditable : Qt::NoItemFlags) |
                   (item->isFolder() ? Qt::ItemIsDropEnabled : Qt::NoItemFlags);
        case View::Rating:
        case View::ColourLabel:
            // The flag lets a view open an editor in these columns, but setData() returns false
            // for a text typed there.
            return flags | Qt::ItemIsEditable;
        case View::Tag:
            // Pairs with Qt::CheckStateRole, which data() reports and setData() accepts for this
            // column.
            return flags | Qt::ItemIsUserCheckable;
        default:
            return flags;
    }
}
