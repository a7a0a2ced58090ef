// A widget's main value, as panels store it: a number, a checked state, a text, a colour or a combo index.
#pragma once

#include <QMetaProperty>
#include <QVariant>

class QWidget;

QMetaProperty mainProperty(const QWidget* widget);

// An invalid value becomes 0, false or empty. A combo box then selects its first entry, since it would look
// broken with none.
void setMainValue(QWidget* widget, const QVariant& value);
