// On Linux, screen readers announce a combo box's current entry instead of its accessible name. Only a label
// can tell them what the box is for.
#pragma once

class QComboBox;
class QWidget;

// Gives the box a hidden label with the accessible name that `named` has when it is shown. `named` is the box
// itself, or an enclosing widget that is the buddy of a label in the form.
void labelForScreenReaders(QComboBox* combo, QWidget* named);
