// Helpers that inspect and operate any panel the way a user would.
#pragma once

#include <QAccessible>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTimer>
#include <functional>

inline QString labelOf(QWidget* widget)
{
    const auto labels = QAccessible::queryAccessibleInterface(widget)->relations(QAccessible::Label);
    return labels.isEmpty() ? QString() : labels.first().first->text(QAccessible::Name);
}

// The name that a screen reader announces. Combo boxes announce their current entry, so their label is used.
inline QString nameOf(QWidget* widget)
{
    if (!qobject_cast<QComboBox*>(widget))
        return QAccessible::queryAccessibleInterface(widget)->text(QAccessible::Name);
    const QString label = labelOf(widget);
    return label.isEmpty() ? widget->accessibleName() : label;
}

// The object names of the controls that have Tab focus but no accessible name.
inline QStringList namelessControls(const QWidget* panel)
{
    QStringList nameless;
    for (QWidget* const widget : panel->findChildren<QWidget*>()) {
        if (widget->window() != panel->window())  // the list of a combo box
            continue;
        if (widget->focusPolicy() & Qt::TabFocus && !widget->focusProxy() && nameOf(widget).isEmpty())
            nameless += widget->objectName();
    }
    return nameless;
}

// Gives every widget another value, a different one for each turn.
inline void turnAll(const QWidget* panel, int turn)
{
    for (QRadioButton* const button : panel->findChildren<QRadioButton*>())
        button->setChecked(turn % 2 || !button->isChecked());
    for (QComboBox* const combo : panel->findChildren<QComboBox*>())
        combo->setCurrentIndex(turn % std::max(combo->count(), 1));
    for (QCheckBox* const check : panel->findChildren<QCheckBox*>())
        check->toggle();
    for (QSpinBox* const box : panel->findChildren<QSpinBox*>())
        box->setValue(box->minimum() + 7 + turn);
    for (QDoubleSpinBox* const box : panel->findChildren<QDoubleSpinBox*>())
        box->setValue(box->minimum() + 3.25 + turn);
}

// Runs the action on the dialog that comes up next.
inline void onDialog(const std::function<void(QWidget*)>& action)
{
    QTimer::singleShot(0, [=] { action(QApplication::activeModalWidget()); });
}

inline void press(const QWidget* dialog, QDialogButtonBox::StandardButton button)
{
    dialog->findChild<QDialogButtonBox*>()->button(button)->click();
}
