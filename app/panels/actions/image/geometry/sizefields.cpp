/*
 * Supplies the handling of a size that can be given in pixels, percent or a length unit. SizeField
 * shows, reads and fills the one box that fits the unit, while addPresetSizes() fills a combo box
 * from a table and connects it both ways: a chosen entry fills the unit and both fields, and an
 * edit selects entry 0 again. The table row number is also the combo box index.
 */
#include "app/panels/actions/image/geometry/sizefields.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QSignalBlocker>
#include <QSpinBox>

#include "app/convert/actions/image/lengths.h"

namespace {

// Rows must keep step with the combo box entries, including those the form already holds, because
// the chosen index is used directly as the row. Row 0 is a placeholder for "no preset" and is
// never applied.
const struct {
    int unit;
    double width, height;
} presetSizes[] = {
    {},
    {unitPercent, 100, 100},
    {unitInches, 4, 6},
    {unitInches, 5, 7},
    {unitInches, 6, 8},
    {unitInches, 8, 10},
    {unitPixels, 160, 120},
    {unitPixels, 320, 240},
    {unitPixels, 640, 480},
    {unitPixels, 720, 576},
    {unitPixels, 800, 600},
    {unitPixels, 1024, 768},
    {unitPixels, 1280, 1024},
    {unitPixels, 1600, 1200},
    {unitPixels, 1280, 800},
    {unitPixels, 1440, 900},
    {unitPixels, 1680, 1050},
    {unitPixels, 1920, 1200},
    {unitPixels, 2560, 1600},
    {unitPercent, 25, 25},
    {unitPercent, 50, 50},
    {unitPercent, 75, 75},
    {unitPercent, 200, 200},
    {unitPercent, 300, 300},
    {unitPercent, 400, 400},
};

}  // namespace

void SizeField::setVisible(bool isVisible, int unit) const
{
    label->setVisible(isVisible);
    pixels->setVisible(isVisible && unit == unitPixels);
    percent->setVisible(isVisible && unit == unitPercent);
    // All length units share one box, which relies on them being numbered from unitInches up.
    length->setVisible(isVisible && unit >= unitInches);
}

QVariant SizeField::value(int unit) const
{
    if (unit == unitPixels)
        return pixels->value();
    return (unit == unitPercent ? percent : length)->value();
}

void SizeField::setValue(int unit, const QVariant& value) const
{
    if (unit == unitPixels)
        pixels->setValue(value.toInt());
    else
        (unit == unitPercent ? percent : length)->setValue(value.toDouble());
}

void addPresetSizes(QComboBox* presets, QComboBox* unit, const SizeField& width, const SizeField& height)
{
    // Starts after the entries that the form brings along. With two of them, the first one
    // appended is row 2, "4x6".
    for (int i = presets->count(); i < int(std::size(presetSizes)); ++i) {
        const auto& size = presetSizes[i];
        presets->addItem(size.unit == unitPercent ? QString("%1%").arg(size.width)
                                                  : QString("%1x%2").arg(size.width).arg(size.height));
    }

    const auto indexChanged = QOverload<int>::of(&QComboBox::currentIndexChanged);
    // The capture copies both SizeField structs, so only the widgets they point to have to outlive
    // this call.
    QObject::connect(presets, indexChanged, presets, [=](int index) {
        if (index <= 0)
            return;
        const auto& size = presetSizes[index];
        // The unit is a combo box index too. Choosing row 3 selects inches, then sets 5 and 7;
        // each real change runs chooseNone, whose index 0 ends the nested call at the check above.
        unit->setCurrentIndex(size.unit);
        width.setValue(size.unit, size.width);
        height.setValue(size.unit, size.height);
        // Filling the fields has reset the combo box to its first entry.
        const QSignalBlocker blocker(presets);
        presets->setCurrentIndex(index);
    });

    const auto chooseNone = [=] { presets->setCurrentIndex(0); };
    QObject::connect(unit, indexChanged, presets, chooseNone);
    for (const SizeField& field : {width, height}) {
        QObject::connect(field.pixels, QOverload<int>::of(&QSpinBox::valueChanged), presets, chooseNone);
        QObject::connect(field.length, QOverload<double>::of(&QDoubleSpinBox::valueChanged), presets,
                         chooseNone);
    }
}
