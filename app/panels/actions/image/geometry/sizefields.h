// What the panels of sizes have in common: a width or height has a box for each kind of unit, and a list of
// usual sizes fills them.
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
    QVariant value(int unit) const;  // whole for pixels
    void setValue(int unit, const QVariant& value) const;
};

// Adds the usual sizes to those of the form, where the first ones are translated. Choosing one fills the
// fields; changing the unit or a size, but for percents, brings back the first entry, which stands for none.
void addPresetSizes(QComboBox* presets, QComboBox* unit, const SizeField& width, const SizeField& height);
