// Shared by the panels with sizes: a width or height has one spin box per kind of unit, and a list of preset
// sizes fills them.
#pragma once

#include <QVariant>

class QComboBox;
class QDoubleSpinBox;
class QLabel;
class QSpinBox;

// Nothing is converted when the unit changes: each box keeps its value.
struct SizeField {
    QLabel* label;
    QSpinBox* pixels;
    QDoubleSpinBox *percent, *length;

    void setVisible(bool isVisible, int unit) const;
    QVariant value(int unit) const;  // an int for pixels, otherwise a double
    void setValue(int unit, const QVariant& value) const;
};

// Appends the preset sizes to the first, translated ones in the form. Choosing one fills the fields. Changing
// the unit or a size (except a percentage) selects the first entry, which means no preset.
void addPresetSizes(QComboBox* presets, QComboBox* unit, const SizeField& width, const SizeField& height);
