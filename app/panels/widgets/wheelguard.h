// Keeps the mouse wheel from changing values, anywhere in the program. It scrolls the page, whatever fields
// pass under the pointer, and turns only a number that the user works in.
#pragma once

#include <QObject>
#include <QPointF>

class WheelGuard : public QObject {
public:
    WheelGuard();  // before the widgets are made

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    QPointF m_scrolledAt;  // where the pointer was when the wheel last scrolled something
};
