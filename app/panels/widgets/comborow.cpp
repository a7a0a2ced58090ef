/*
 * Sets up a combo box and a button in one row, with the box taking the spare width and the focus.
 */
#include "app/panels/widgets/comborow.h"

#include <QHBoxLayout>

#include "app/panels/widgets/combolabel.h"

void layOutComboRow(QWidget* widget, QComboBox* combo, QToolButton* button, const QString& buttonTip)
{
    const int lowestButton = 22, shortestText = 12;
    combo->setEditable(true);
    combo->setCompleter(nullptr);  // it would turn a typed text into a longer one from the history
    // The width follows the minimum of 12 characters, so a long entry cannot widen the window.
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    combo->setMinimumContentsLength(shortestText);
    combo->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);

    button->setToolTip(buttonTip);
    button->setAccessibleName(buttonTip);
    button->setMinimumHeight(lowestButton);
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);  // as high as the box

    auto* const row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(combo);
    row->addWidget(button);
    widget->setFocusProxy(combo);
    // Comes after addWidget, which makes the row's widget the parent that the label needs.
    labelForScreenReaders(combo, widget);
}
