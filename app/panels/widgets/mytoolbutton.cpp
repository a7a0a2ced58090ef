/*
 * Replaces the style's painting with a fixed-size icon near the left edge, centred vertically,
 * plus a menu arrow or focus frame where the button's state calls for one. The size hint takes
 * only its width from QToolButton, so a row of these can be as low as the icon.
 */
#include "app/panels/widgets/mytoolbutton.h"

#include <QStyleOptionToolButton>
#include <QStylePainter>

namespace {

const int side = 16;  // of the icon
const int iconLeft = 4;

}  // namespace

MyToolButton::MyToolButton(QWidget* parent) : QToolButton(parent)
{
    setAutoRaise(true);
    setFocusPolicy(Qt::NoFocus);
}

QSize MyToolButton::sizeHint() const
{
    return {QToolButton::sizeHint().width(), side};
}

void MyToolButton::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionToolButton option;
    initStyleOption(&option);
    const QIcon::Mode mode = !isEnabled() ? QIcon::Disabled : isDown() ? QIcon::Selected : QIcon::Normal;
    const QRect place(iconLeft, (height() - side) / 2, side, side);
    icon().paint(&painter, place, Qt::AlignCenter, mode, QIcon::Off);

    if (option.features & QStyleOptionToolButton::MenuButtonPopup) {
        // The copy keeps the button's state and palette for the arrow; only the rectangle differs.
        QStyleOption arrow = option;
        arrow.rect = style()->subControlRect(QStyle::CC_ToolButton, &option, QStyle::SC_ToolButtonMenu, this);
        painter.drawPrimitive(QStyle::PE_IndicatorArrowDown, arrow);
    }
    if (hasFocus()) {
        QStyleOptionFocusRect focus;
        focus.initFrom(this);
        painter.drawPrimitive(QStyle::PE_FrameFocusRect, focus);
    }
}
