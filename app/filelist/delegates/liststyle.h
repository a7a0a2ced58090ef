// The desktop's style, adjusted for tables: wider margins so that neighbouring texts do not touch, and a
// header that continues past its last column.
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
