/*
 * Builds a panel with a noise type and an intensity whose permitted range depends on the type.
 * Choosing a type adjusts the spin box and its slider together.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_addnoise.h"

namespace {

// The range of the intensity, in hundredths.
struct Range {
    int minimum, maximum, tickInterval;
};

// Indexed by the position in the type list, so the rows must keep the order of its entries.
const Range ranges[] = {{10, 1000, 40}, {10, 5000, 200}, {1, 100, 20}, {10, 5000, 200}};  // by type

class DlgConvertNoise : public BoundPanel {
public:
    DlgConvertNoise()
    {
        Ui::DlgConvertNoiseClass ui;
        ui.setupUi(this);
        const auto onType = [box = ui.sbValue, slider = ui.hsValue](int type) {
            const Range& range = ranges[type];
            // The box shows units and the slider hundredths: the row {1, 100, 20} gives 0.01 to 1
            // with a tick every 0.2.
            box->setRange(range.minimum / 100.0, range.maximum / 100.0);
            slider->setRange(range.minimum, range.maximum);
            slider->setTickInterval(range.tickInterval);
        };
        // The signal comes only with a change, so the initial type needs this direct call.
        onType(ui.cbType->currentIndex());
        connect(ui.cbType, QOverload<int>::of(&QComboBox::currentIndexChanged), this, onType);
        pair(ui.hsValue, ui.sbValue, nullptr);
        bind("type", ui.cbType);
        bind("value", ui.sbValue);
    }
};

}  // namespace

QWidget* createNoisePanel()
{
    return new DlgConvertNoise;
}
