/*
 * Clears the focus while the connections still stand; cutting them first would lose the last edit.
 */
#include "app/panels/widgets/releasechildren.h"

#include <QApplication>

void releaseChildren(QWidget* widget)
{
    QWidget* const focus = QApplication::focusWidget();
    if (focus && widget->isAncestorOf(focus))
        focus->clearFocus();
    for (const QObject* const child : widget->findChildren<QObject*>())
        child->disconnect(widget);
}
