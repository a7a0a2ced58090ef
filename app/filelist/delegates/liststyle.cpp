/*
 * Steps in at three points of drawing a table, namely margins, the sort arrow and the space beyond
 * the last header section. Requests it does not handle go to QProxyStyle with their arguments
 * unchanged.
 */
#include "app/filelist/delegates/liststyle.h"

#include <QStyleOption>
#include <QWidget>

int ListStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    // A lower bound only: a desktop margin of 4 becomes 6, one of 8 stays 8.
    const int margin = 6, usual = QProxyStyle::pixelMetric(metric, option, widget);
    switch (metric) {
        case PM_HeaderMargin:
            return qMax(usual, margin);
        case PM_FocusFrameHMargin:  // cells add a pixel
            return qMax(usual, margin - 1);
        default:
            return usual;
    }
}

// Centres the sort arrow: the wider margins make the header taller, and the arrow would stay at the top.
void ListStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                              const QWidget* widget) const
{
    // Null unless the option is a header's; such calls are passed on as they are.
    const auto* const section = qstyleoption_cast<const QStyleOptionHeader*>(option);
    if (element != PE_IndicatorHeaderArrow || !section || !widget)
        return QProxyStyle::drawPrimitive(element, option, painter, widget);
    QStyleOptionHeader arrow = *section;
    arrow.rect.moveCenter({arrow.rect.center().x(), widget->height() / 2});
    QProxyStyle::drawPrimitive(element, &arrow, painter, widget);
}

void ListStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                            const QWidget* widget) const
{
    if (element != CE_HeaderEmptyArea)
        return QProxyStyle::drawControl(element, option, painter, widget);
    QStyleOptionHeader section;
    static_cast<QStyleOption&>(section) = *option;
    // Drops states such as hovered and pressed, so the empty area does not react like a section
    // that can be clicked.
    section.state &= State_Enabled | State_Active | State_Horizontal;
    section.position = QStyleOptionHeader::End;
    QProxyStyle::drawControl(CE_HeaderSection, &section, painter, widget);
}
