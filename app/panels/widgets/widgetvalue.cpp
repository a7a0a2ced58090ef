/*
 * Finds the property that holds a widget's value and writes to it, after converting the value to
 * the property's type.
 */
#include "app/panels/widgets/widgetvalue.h"

#include <QComboBox>
#include <QGroupBox>

namespace {

// An empty value of the type when the conversion fails.
QVariant converted(QVariant value, int type)
{
    return value.convert(type) ? value : QVariant(type, nullptr);
}

}  // namespace

QMetaProperty mainProperty(const QWidget* widget)
{
    const QMetaObject* const type = widget->metaObject();
    // Qt's own user property of a combo box is the current text, not the index.
    if (qobject_cast<const QComboBox*>(widget))
        return type->property(type->indexOfProperty("currentIndex"));
    if (qobject_cast<const QGroupBox*>(widget))
        return type->property(type->indexOfProperty("checked"));
    return type->userProperty();
}

void setMainValue(QWidget* widget, const QVariant& value)
{
    if (auto* const combo = qobject_cast<QComboBox*>(widget)) {
        const int index = value.toInt();
        // With three entries, 5 or -1 selects entry 0, as does a value that is not a number.
        combo->setCurrentIndex(index >= 0 && index < combo->count() ? index : 0);
        return;
    }
    const QMetaProperty property = mainProperty(widget);
    property.write(widget, converted(value, property.userType()));
}
