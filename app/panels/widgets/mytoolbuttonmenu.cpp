/*
 * Clears the menu flag in a copy of the style option, so the menu itself still opens.
 */
#include "app/panels/widgets/mytoolbuttonmenu.h"

#include <QStyleOptionToolButton>
#include <QStylePainter>

void MyToolButtonMenu::paintEvent(QPaintEvent*)
{
    QStyleOptionToolButton option;
    initStyleOption(&option);
    option.features &= ~QStyleOptionToolButton::HasMenu;
    QStylePainter(this).drawComplexControl(QStyle::CC_ToolButton, option);
}
