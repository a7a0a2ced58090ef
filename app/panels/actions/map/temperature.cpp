/*
 * Builds a panel with one number, "value", set by a slider or a spin box and restored by a reset
 * button.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_temperature.h"

namespace {

class DlgConvertTemperature : public BoundPanel {
public:
    DlgConvertTemperature()
    {
        Ui::DlgConvertTemperature ui;
        ui.setupUi(this);
        pair(ui.hsValue, ui.sbValue, ui.tbReset);
        bind("value", ui.sbValue);
    }
};

}  // namespace

QWidget* createTemperaturePanel()
{
    return new DlgConvertTemperature;
}
