// What a panel stores of a widget: a number, a tick, a text, a colour, the number of a combo box's entry.
#pragma once

#include <QMetaProperty>
#include <QVariant>

class QWidget;

QMetaProperty mainProperty(const QWidget* widget);

// What makes no sense becomes 0, false or empty, and in a combo box the first entry: without a choice it
// would look broken.
void setMainValue(QWidget* widget, const QVariant& value);
