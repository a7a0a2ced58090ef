// On Linux, screen readers get a combo box's entry in place of its accessible name. What the box is for they
// learn only from a label.
#pragma once

class QComboBox;
class QWidget;

// Gives the box a label that nobody sees, with the accessible name that `named` has when it is shown.
// That is the box itself, or a widget around it which a label of the form points to.
void labelForScreenReaders(QComboBox* combo, QWidget* named);
