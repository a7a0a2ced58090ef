#include "app/formatdlg/write/writepanels.h"

#include <QAbstractButton>
#include <QSlider>
#include <QSpinBox>

void DlgWriteSettingsPanel::report(const std::vector<QWidget*>& widgets)
{
    for (QWidget* const widget : widgets)
        connect(widget, mainProperty(widget).notifySignal(), this,
                QMetaMethod::fromSignal(&DlgWriteSettingsPanel::settingsChanged));
}

void DlgWriteSettingsPanel::pair(QSlider* slider, QSpinBox* box)
{
    connect(slider, &QSlider::valueChanged, box, &QSpinBox::setValue);
    connect(box, QOverload<int>::of(&QSpinBox::valueChanged), slider, &QSlider::setValue);
}

void DlgWriteSettingsPanel::enableWith(QAbstractButton* button, const std::vector<QWidget*>& widgets)
{
    for (QWidget* const widget : widgets) {
        connect(button, &QAbstractButton::toggled, widget, &QWidget::setEnabled);
        widget->setEnabled(button->isChecked());
    }
}

void DlgWriteSettingsPanel::enableWithout(QAbstractButton* button, const std::vector<QWidget*>& widgets)
{
    for (QWidget* const widget : widgets) {
        connect(button, &QAbstractButton::toggled, widget, &QWidget::setDisabled);
        widget->setDisabled(button->isChecked());
    }
}
