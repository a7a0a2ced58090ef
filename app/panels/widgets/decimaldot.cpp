/*
 * Watches the key presses of the whole application and replaces a dot with the locale's decimal
 * point.
 */
#include "app/panels/widgets/decimaldot.h"

#include <QApplication>
#include <QDoubleSpinBox>
#include <QKeyEvent>

DecimalDot::DecimalDot()
{
    qApp->installEventFilter(this);
}

bool DecimalDot::eventFilter(QObject* watched, QEvent* event)
{
    const auto* const box = qobject_cast<const QDoubleSpinBox*>(watched);
    if (!box || box->decimals() == 0 || event->type() != QEvent::KeyPress)
        return false;
    const auto* const key = static_cast<const QKeyEvent*>(event);
    const QChar point = box->locale().decimalPoint();
    if (key->text() != "." || point == '.')
        return false;
    QKeyEvent comma(QEvent::KeyPress, key->key(), key->modifiers(), point);
    // The new event passes this filter too, but its text is no longer a dot, so it reaches the
    // box.
    QApplication::sendEvent(watched, &comma);
    return true;
}
