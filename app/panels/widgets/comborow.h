#pragma once

#include <QComboBox>
#include <QToolButton>

// Lays out an editable combo box for long texts, followed by a button. The tooltip is also the button's
// accessible name.
void layOutComboRow(QWidget* widget, QComboBox* combo, QToolButton* button, const QString& buttonTip);
