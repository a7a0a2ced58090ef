/*
 * Lays out and paints the cells of the thumbnail view, or leaves them to the plain Qt delegate
 * while customSize is false. The geometry is worked out from the shared ItemAppearance on each
 * call, so the size hint, the painted cell and the name editor agree as long as they go through
 * the same helpers. A cell is painted from back to front: the card, the picture, then the text
 * lines. The picture is placed from the top of the cell and the lines from its bottom.
 */
#include "app/filelist/delegates/mythumbitemdelegate.h"

#include <QPainter>

#include "app/filelist/delegates/itemappearance.h"
#include "app/filelist/settings/mydelegatesettings.h"
#include "app/filelist/views/viewgestures.h"
#include "app/meta/template/template.h"

namespace {

QColor orElse(const QColor& colour, const QColor& fallback)
{
    return colour.isValid() ? colour : fallback;
}

QColor colourOf(const QStyleOptionViewItem& option, QPalette::ColorRole role)
{
    return MyDelegateSettings::colourOf(option, role);
}

QColor withAlpha(QColor colour, int alpha)
{
    colour.setAlpha(alpha);
    return colour;
}

// The distance from a cell's edge to its picture. Padding and shadow share the same room, so only
// the larger counts: borders of 1 and 2 with a padding of 3 and a shadow give 1 + 2 + 4 = 7.
int marginOf(const ItemAppearance& appearance)
{
    const int roomForShadow = 4;
    return appearance.borderSize + appearance.thumbBorderSize +
           qMax(appearance.thumbPadding, appearance.useShadow ? roomForShadow : 0);
}

// The sum of two opposite margins. Neighbouring cells share one pixel of their borders.
int marginsOf(const ItemAppearance& appearance)
{
    return 2 * marginOf(appearance) - (appearance.borderSize ? 1 : 0);
}

}  // namespace

MyThumbItemDelegate::MyThumbItemDelegate(const ItemAppearance& appearance, QObject* parent)
    : NameDelegate(parent), m_appearance(appearance)
{
}

void MyThumbItemDelegate::useLabels(bool labels, bool filename)
{
    m_showLabels = labels;
    m_showFilename = filename;
}

// Labels win over the file name: with both flags set only the labels count, and an empty label
// list then means no lines at all.
int MyThumbItemDelegate::lineCount() const
{
    return m_showLabels ? m_appearance.thumbLabels.size() : m_showFilename ? 1 : 0;
}

int MyThumbItemDelegate::lineInset() const
{
    return m_appearance.borderSize + 4;
}

int MyThumbItemDelegate::lineHeight() const
{
    return QFontMetrics(m_appearance.labelFont).height() + 2 + m_appearance.useLabelSpacing;
}

QSize MyThumbItemDelegate::thumbnailSize() const
{
    const int margins = marginsOf(m_appearance);
    // Only a sample to measure: the real names are not looked at, and paintLines() shortens those
    // that do not fit.
    const QString cameraName = "DSC_0000.JPEG";
    const int lineWidth =
        QFontMetrics(m_appearance.labelFont).horizontalAdvance(cameraName) + 2 * lineInset();
    // A picture of 160 x 120 with margins of 13 and two lines of 18 needs a height of 120 + 13 +
    // 36 = 169. Without lines the sample name has no say in the width.
    return {qMax(m_appearance.thumbWidth + margins, lineCount() ? lineWidth : 0),
            m_appearance.thumbHeight + margins + lineCount() * lineHeight()};
}

int MyThumbItemDelegate::fromRect(int height) const
{
    return height - marginsOf(m_appearance);
}

QRect MyThumbItemDelegate::thumbnailRect(const QRect& cell) const
{
    const int width = m_appearance.thumbWidth;
    return {cell.x() + (cell.width() - width) / 2, cell.y() + marginOf(m_appearance), width,
            m_appearance.thumbHeight};
}

QRect MyThumbItemDelegate::lineRect(const QRect& cell, int line) const
{
    const int side = lineInset(), height = lineHeight();
    return {cell.x() + side, cell.bottom() + 1 - side - (lineCount() - line) * height,
            cell.width() - 2 * side, height};
}

QRect MyThumbItemDelegate::rectForFilename(const QRect& cell) const
{
    int line = 0;
    while (m_showLabels && line < lineCount() &&
           !TemplateIsFilename(unsigned(m_appearance.thumbLabels[line])))
        ++line;
    return lineRect(cell, line < lineCount() ? line : 0);
}

QSize MyThumbItemDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    return customSize ? thumbnailSize().expandedTo({m_leastWidth, 0})
                      : QStyledItemDelegate::sizeHint(option, index);
}

void MyThumbItemDelegate::updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                                               const QModelIndex& index) const
{
    if (!customSize)
        return QStyledItemDelegate::updateEditorGeometry(editor, option, index);
    const QRect line = rectForFilename(option.rect);
    // An editor may need more height than a line of text, so it is centred on the line and may
    // overlap its neighbours. A line of 18 at y = 128 has its centre at 136, and an editor of 24
    // then starts at 124.
    const int height = qMax(line.height(), editor->sizeHint().height());
    editor->setGeometry(line.x(), line.center().y() - height / 2, line.width(), height);
}

void MyThumbItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                const QModelIndex& index) const
{
    if (!customSize)
        return QStyledItemDelegate::paint(painter, option, index);
    QStyleOptionViewItem cell = option;
    // Hovering goes by the row last given to enterItem(), whatever the view has put into the
    // option. The initial -1 matches no row of a valid index.
    cell.state.setFlag(QStyle::State_MouseOver, index.row() == m_hoveredRow);
    const ItemData* const item = itemOf(index);
    painter->save();
    paintCard(painter, cell, groundOf(cell, item));
    if (item) {
        MySingleton<MyDelegateSettings>::instance().drawThumbnail(
            painter, thumbnailRect(cell.rect), cell, *item, m_appearance, m_appearance.overlayIcons);
        paintLines(painter, cell, *item);
    }
    painter->restore();
}

// The first rule that applies wins: selection, no ground at all, the fixed colour, and last a
// faint tint of the item's own colour or, failing that, of the text colour. Hovering changes only
// the last two.
QColor MyThumbItemDelegate::groundOf(const QStyleOptionViewItem& option, const ItemData* item) const
{
    const bool isHovered = option.state & QStyle::State_MouseOver;
    const int strength = isHovered ? 30 : 12;
    if (option.state & QStyle::State_Selected)
        return withAlpha(colourOf(option, QPalette::Highlight), 80);
    if (!m_appearance.useThumbBackColor)
        return Qt::transparent;
    if (m_appearance.thumbBackColor.isValid())
        return m_appearance.thumbBackColor.lighter(isHovered ? 110 : 100);
    const QColor format = item ? MyDelegateSettings::getItemColor(-1, *item, m_appearance).back : QColor();
    return withAlpha(orElse(format, colourOf(option, QPalette::Text)), strength);
}

void MyThumbItemDelegate::paintCard(QPainter* painter, const QStyleOptionViewItem& option,
                                    const QColor& ground) const
{
    const bool isChosen = option.state & (QStyle::State_Selected | QStyle::State_HasFocus);
    const QColor border =
        isChosen ? colourOf(option, QPalette::Highlight)
                 : orElse(m_appearance.borderColor, withAlpha(colourOf(option, QPalette::Text), 24));
    const int width = m_appearance.borderSize;
    // Made of the three values the drawing below takes in, so cards that differ in one of them
    // also differ in name.
    const QString name = QString("card-%1-%2-%3").arg(ground.rgba()).arg(border.rgba()).arg(width);
    MyDelegateSettings::drawOnce(painter, option.rect, name, [&](QPainter* card, const QRect& area) {
        const int radius = 5;
        // Half of a pen's width falls outside the outline it follows. With a width of 2 the inset
        // is 2 and the stroke covers 1 to 3, which leaves one pixel free at the edge.
        const double inset = 1 + width / 2.0;
        // A QPen of width 0 would still draw a line one pixel wide, so having no border takes
        // NoPen.
        card->setPen(width ? QPen(border, width) : QPen(Qt::NoPen));
        card->setBrush(ground);
        card->drawRoundedRect(QRectF(area).adjusted(inset, inset, -inset, -inset), radius, radius);
    });
}

void MyThumbItemDelegate::paintLines(QPainter* painter, const QStyleOptionViewItem& option,
                                     const ItemData& item) const
{
    // The same order of choice as in lineCount(), by which lineRect() places the lines; a longer
    // list than that would run past the lower inset.
    const QVector<QString> lines = m_showLabels     ? item.getLabels()
                                   : m_showFilename ? QVector<QString>{item.filename()}
                                                    : QVector<QString>();
    // A lone file name is centred whatever labelAlign says.
    const int align = m_showLabels ? m_appearance.labelAlign : 1;
    const int side = align == 0 ? Qt::AlignLeft : align == 1 ? Qt::AlignHCenter : Qt::AlignRight;
    const bool isSelected = option.state & QStyle::State_Selected;
    const QFontMetrics metrics(m_appearance.labelFont);
    painter->setFont(m_appearance.labelFont);
    for (int i = 0; i < lines.size(); ++i) {
        const QRect line = lineRect(option.rect, i);
        const auto color = MyDelegateSettings::getItemColor(i, item, m_appearance);
        const bool isTint = color.back.alpha() < 255;  // a tint already covers the whole card
        if (color.back.isValid() && !isTint && !isSelected)
            painter->fillRect(line, color.back);
        // The invalid colour makes orElse() fall back on the text colour for selected cells.
        painter->setPen(orElse(isSelected ? QColor() : color.fore, colourOf(option, QPalette::Text)));
        painter->drawText(line, side | Qt::AlignVCenter | Qt::TextSingleLine,
                          metrics.elidedText(lines[i], Qt::ElideMiddle, line.width()));
    }
}
