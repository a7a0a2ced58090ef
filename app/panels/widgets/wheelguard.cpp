#include "app/panels/widgets/wheelguard.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QTabBar>
#include <QWheelEvent>

namespace {

const QPointF nowhere(-1e6, -1e6);

bool isNumber(const QObject* object)
{
    return qobject_cast<const QAbstractSpinBox*>(object) || qobject_cast<const QSlider*>(object);
}

bool isOnPage(const QWidget* widget)
{
    while (widget && !qobject_cast<const QScrollArea*>(widget))
        widget = widget->parentWidget();
    return widget;
}

// A list or a tab is chosen by a click. The tabs of a window or dialog stay where they are, and may turn.
bool isChoice(const QObject* object)
{
    return qobject_cast<const QComboBox*>(object) ||
           (qobject_cast<const QTabBar*>(object) && isOnPage(static_cast<const QWidget*>(object)));
}

}  // namespace

WheelGuard::WheelGuard() : m_scrolledAt(nowhere)
{
    qApp->installEventFilter(this);
}

bool WheelGuard::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress) {
        m_scrolledAt = nowhere;
    } else if (event->type() == QEvent::Polish && (isNumber(watched) || isChoice(watched))) {
        auto* const field = static_cast<QWidget*>(watched);
        if (field->focusPolicy() == Qt::WheelFocus)
            field->setFocusPolicy(Qt::StrongFocus);
    } else if (event->type() == QEvent::Wheel) {
        const QPointF pointer = static_cast<const QWheelEvent*>(event)->globalPosition();
        if (qobject_cast<const QScrollBar*>(watched))
            m_scrolledAt = pointer;
        // A number that was scrolled under the pointer is not what the user means, even with the focus.
        const bool isMeant = isNumber(watched) && static_cast<const QWidget*>(watched)->hasFocus() &&
                             (pointer - m_scrolledAt).manhattanLength() >= QApplication::startDragDistance();
        if (!isMeant && (isNumber(watched) || isChoice(watched))) {
            event->ignore();
            return true;
        }
    }
    return false;
}
