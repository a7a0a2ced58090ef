// What QTest lacks: moves with a button held, and the wheel.
#pragma once

#include <QApplication>
#include <QTest>
#include <QWheelEvent>

inline void moveMouse(QWidget* widget, const QPoint& to, Qt::MouseButtons held = {},
                      Qt::KeyboardModifiers keys = {})
{
    QMouseEvent move(QEvent::MouseMove, to, widget->mapToGlobal(to), Qt::NoButton, held, keys);
    QApplication::sendEvent(widget, &move);
}

inline void dragMouse(QWidget* widget, const QPoint& from, const QPoint& to,
                      Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {})
{
    QTest::mousePress(widget, button, keys, from);
    moveMouse(widget, to, button, keys);
    QTest::mouseRelease(widget, button, keys, to);
}

inline void turnWheel(QWidget* widget, const QPoint& angle, Qt::KeyboardModifiers keys = {},
                      const QPoint& at = {1, 1})
{
    QWheelEvent wheel(at, widget->mapToGlobal(at), {}, angle, {}, keys, Qt::NoScrollPhase, false);
    QApplication::sendEvent(widget, &wheel);
}
