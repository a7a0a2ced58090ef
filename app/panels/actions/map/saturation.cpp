/*
 * Builds a panel with six amounts, one for each of red, green, blue, cyan, magenta and yellow. A
 * slider and a spin box are paired for every colour, without a reset button, and the spin box is
 * bound to the colour's key.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_saturation.h"

namespace {

class DlgConvertDesaturate : public BoundPanel {
public:
    DlgConvertDesaturate()
    {
        Ui::DlgConvertDesaturate ui;
        ui.setupUi(this);
        pair(ui.hsRed, ui.sbRed, nullptr);
        pair(ui.hsGreen, ui.sbGreen, nullptr);
        pair(ui.hsBlue, ui.sbBlue, nullptr);
        pair(ui.hsCyan, ui.sbCyan, nullptr);
        pair(ui.hsMagenta, ui.sbMagenta, nullptr);
        pair(ui.hsYellow, ui.sbYellow, nullptr);
        bind("red", ui.sbRed);
        bind("green", ui.sbGreen);
        bind("blue", ui.sbBlue);
        bind("cyan", ui.sbCyan);
        bind("magenta", ui.sbMagenta);
        bind("yellow", ui.sbYellow);
    }
};

}  // namespace

QWidget* createSaturationPanel()
{
    return new DlgConvertDesaturate;
}
