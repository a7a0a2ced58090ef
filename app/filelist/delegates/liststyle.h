// The desktop's style for columns and their titles, with room between texts that would touch, and a header
// that goes on behind its last title.
#pragma once

#include <QProxyStyle>

class ListStyle : public QProxyStyle {
public:
    explicit ListStyle(QObject* parent) { setParent(parent); }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
};
