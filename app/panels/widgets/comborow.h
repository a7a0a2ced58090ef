#pragma once

#include <QComboBox>
#include <QToolButton>

// Fills the widget with an editable box for long texts and a button behind it. The tip is the button's name
// too.
void layOutComboRow(QWidget* widget, QComboBox* combo, QToolButton* button, const QString& buttonTip);
