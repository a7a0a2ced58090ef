/*
 * Paints and measures the cells of a table of files. If thumbnailCells is set, a cell in the Name
 * column shows a tag box, a picture and several lines of text; other cells are left to
 * QStyledItemDelegate. The rectangles build on each other from left to right, tag box, picture,
 * text, so a change to one moves those after it. The same text rectangle places the editor, which
 * keeps it over the first painted line.
 */
#include "app/filelist/delegates/mydetailitemdelegate.h"

#include <QApplication>
#include <QPainter>

#include "app/filelist/model/itemcolumns.h"
#include "app/filelist/settings/mydelegatesettings.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/filelist/views/viewgestures.h"

namespace {

// Half of it lies above and half below the picture: with a picture height of 96 the row is 104
// high, and the picture starts 4 below its top.
const int shadowRoom = 8;

}  // namespace

MyDetailItemDelegate::MyDetailItemDelegate(const ItemAppearance& appearance, QObject* parent)
    : NameDelegate(parent), m_appearance(appearance)
{
}

QRect MyDetailItemDelegate::tagBoxRect(const QRect& cell) const
{
    // The empty rectangle has width 0, so callers can add the width whether or not the box is
    // shown.
    const int size = MyDelegateSettings::iconSize;
    return m_appearance.overlayIcons & ItemAppearance::OverlayTagBox
               ? QRect(cell.left() + 1, cell.center().y() - size / 2, size, size)
               : QRect();
}

QRect MyDetailItemDelegate::thumbnailRect(const QRect& cell) const
{
    return {cell.left() + m_appearance.borderSize + tagBoxRect(cell).width() + shadowRoom / 2,
            cell.top() + (cell.height() - m_appearance.thumbHeight) / 2, m_appearance.thumbWidth,
            m_appearance.thumbHeight};
}

QRect MyDetailItemDelegate::rectForFilename(const QRect& cell) const
{
    // With a cell at 0, a border of 1, no tag box and a picture width of 96, the picture spans 5
    // to 100 and the text starts at 108.
    const int left = thumbnailRect(cell).right() + shadowRoom;
    return {left, cell.top() + 2, cell.right() - left - shadowRoom / 2,
            QFontMetrics(m_appearance.labelFont).height() + 1};
}

QSize MyDetailItemDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const QSize size = QStyledItemDelegate::sizeHint(option, index) + QSize(tagBoxRect({}).width(), 0);
    return thumbnailCells ? QSize(size.width(), m_appearance.thumbHeight + shadowRoom) : size;
}

void MyDetailItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                 const QModelIndex& index) const
{
    const ItemData* const item = itemOf(index);
    QStyleOptionViewItem cell = option;
    if (item && item->isTagged() && !thumbnailCells)
        cell.palette.setColor(QPalette::Text, Qt::red);
    if (!item || !thumbnailCells || index.column() != ItemViewSettings::Name)
        return QStyledItemDelegate::paint(painter, cell, index);

    const MyDelegateSettings& shared = MySingleton<MyDelegateSettings>::instance();
    painter->save();
    painter->setClipRect(option.rect);
    initStyleOption(&cell, index);
    // The panel is the background and so comes before the box, picture and texts.
    QApplication::style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &cell, painter, option.widget);
    if (!tagBoxRect(option.rect).isEmpty())
        shared.displayTagBox(painter, tagBoxRect(option.rect).topLeft(), *item);
    // The tag box has been drawn in its own place, so its bit is taken out: 0xffff becomes 0xfeff.
    shared.drawThumbnail(painter, thumbnailRect(option.rect), option, *item, m_appearance,
                         m_appearance.overlayIcons & ~unsigned(ItemAppearance::OverlayTagBox));
    paintTexts(painter, option, *item);
    painter->restore();
}

void MyDetailItemDelegate::paintTexts(QPainter* painter, const QStyleOptionViewItem& option,
                                      const ItemData& item) const
{
    const bool isSelected = option.state & QStyle::State_Selected;
    painter->setPen(
        MyDelegateSettings::colourOf(option, isSelected ? QPalette::HighlightedText : QPalette::Text));
    QFont font = m_appearance.labelFont;
    font.setBold(true);
    QRect line = rectForFilename(option.rect);
    for (const int column : {ItemViewSettings::Name, ItemViewSettings::ModifiedDate, ItemViewSettings::Size,
                             ItemViewSettings::Properties, ItemViewSettings::Comment}) {
        // Turns line breaks into blanks, as each text gets one line. Empty texts take up no line.
        const QString text = columnText(item, column).simplified();
        if (text.isEmpty())
            continue;
        painter->setFont(font);
        if (column == ItemViewSettings::Properties)
            painter->drawText(line, Qt::AlignRight | Qt::AlignVCenter, item.getType());
        // The first text drawn is bold and is shortened in the middle, which keeps the end of a
        // file name, such as its extension, visible.
        const auto mode = font.bold() ? Qt::ElideMiddle : Qt::ElideRight;
        painter->drawText(line, Qt::AlignVCenter | Qt::TextSingleLine,
                          QFontMetrics(font).elidedText(text, mode, line.width()));
        line.translate(0, line.height());
        font.setBold(false);
    }
}

void MyDetailItemDelegate::updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                                                const QModelIndex& index) const
{
    if (thumbnailCells)
        editor->setGeometry(rectForFilename(option.rect).adjusted(0, -1, 0, 2));
    else
        QStyledItemDelegate::updateEditorGeometry(editor, option, index);
}
