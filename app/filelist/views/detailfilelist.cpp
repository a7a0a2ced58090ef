/*
 * Shows the input files as a table, one row per file. The delegate decides how cells are measured
 * and how long texts are shortened. Column widths are set whenever the view gets a model, as
 * multiples of the font's average character width.
 */
#include "app/filelist/views/detailfilelist.h"

#include <QHeaderView>

#include "app/filelist/delegates/liststyle.h"
#include "app/filelist/settings/mydelegatesettings.h"

namespace {

// Elides file names in the middle, since their end matters too, and other texts at the right.
class CellDelegate : public NameDelegate {
public:
    using NameDelegate::NameDelegate;

    // Takes Qt's own size and adds 6 pixels of height. As the view has uniform row heights, it
    // measures one row and uses that height for all.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const int air = 6;
        return QStyledItemDelegate::sizeHint(option, index) + QSize(0, air);
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        const bool isName = index.column() == ItemViewSettings::Name;
        option->textElideMode = isName ? Qt::ElideMiddle : Qt::ElideRight;
    }
};

int widthInCharacters(int column)
{
    switch (column) {
        case ItemViewSettings::Name:
        case ItemViewSettings::Folder:
            return 36;
        case ItemViewSettings::ModifiedDate:
        case ItemViewSettings::CreatedDate:
        case ItemViewSettings::ExifDateTaken:
        case ItemViewSettings::ExifDateModified:
        case ItemViewSettings::Comment:
        case ItemViewSettings::Type:
        case ItemViewSettings::ExifMaker:
        case ItemViewSettings::ExifModel:
            return 30;
        case ItemViewSettings::Properties:
        case ItemViewSettings::PrintSize:
        case ItemViewSettings::ExifLatitude:
        case ItemViewSettings::ExifLongitude:
            return 23;
        default:
            return 14;
    }
}

}  // namespace

DetailFileList::DetailFileList(QWidget* parent) : MyThumbTreeView(parent)
{
    setRootIsDecorated(false);
    setSelectionMode(ExtendedSelection);
    setSelectionBehavior(SelectRows);
    setAllColumnsShowFocus(true);
    setUniformRowHeights(true);
    setAlternatingRowColors(true);
    setMinimumHeight(64);
    setDragDropMode(DragDrop);
    setDragEnabled(true);
    setIconSize({16, 16});
    setEditTriggers(NoEditTriggers);
    // The view does not take ownership of its delegate or its style, so both need a parent that
    // deletes them.
    setItemDelegate(new CellDelegate(this));
    setStyle(new ListStyle(this));
    // A style set on a widget is not passed on to its children, so the header needs it too.
    header()->setStyle(style());
}

// The header has its columns only after the base class has got the model. No column starts
// narrower than its title needs: with an average of 7 pixels, 14 characters give 98, but a title
// that needs 120 gets 120.
void DetailFileList::setModel(QAbstractItemModel* model)
{
    MyThumbTreeView::setModel(model);
    for (int column = 0; column < header()->count(); ++column)
        header()->resizeSection(column, qMax(fontMetrics().averageCharWidth() * widthInCharacters(column),
                                             header()->sectionSizeHint(column)));
}

// The base class paints first, so that the picture of an empty list lies on top. A model must be
// set before the first paint.
void DetailFileList::paintEvent(QPaintEvent* event)
{
    MyThumbTreeView::paintEvent(event);
    if (!model()->rowCount())
        MySingleton<MyDelegateSettings>::instance().paintEmptyList(viewport());
}
