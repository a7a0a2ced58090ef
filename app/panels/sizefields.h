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

struct PresetSize {
    int unit;
    double width, height;
};

// The first entries come with the form, where they are translated; the first of all means none.
void addPresetSizes(QComboBox* presets);
const PresetSize& presetSize(int index);
