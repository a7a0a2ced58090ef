/*
 * Turns wheel events with Alt alone into queued calls of the parent's slots and consumes them; all
 * other events pass through.
 */
#include "app/view/preview/previeweventfilter.h"

#include <QWheelEvent>

bool PreviewEventFilter::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::Wheel)
        return false;
    const auto* const wheel = static_cast<QWheelEvent*>(event);
    if (wheel->modifiers() != Qt::AltModifier)
        return false;
    // On X11, Alt turns vertical wheel events into horizontal ones.
    const QPoint angle = wheel->angleDelta();
    // A zero step moves nothing, yet the event is still consumed.
    if (const int step = m_notches.add(angle.y() ? angle.y() : angle.x()))
        QMetaObject::invokeMethod(parent(), step < 0 ? "onPrevious" : "onNext", Qt::QueuedConnection);
    return true;
}
