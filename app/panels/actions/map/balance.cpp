/*
 * Edits the red, green and blue amounts. pair() joins each slider to its spin box, and the spin
 * box alone supplies the parameter.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_balance.h"

namespace {

class DlgConvertRGB : public BoundPanel {
public:
    DlgConvertRGB()
    {
        Ui::DlgConvertRGBClass ui;
        ui.setupUi(this);
        pair(ui.hsRed, ui.sbRed, nullptr);
        pair(ui.hsGreen, ui.sbGreen, nullptr);
        pair(ui.hsBlue, ui.sbBlue, nullptr);
        bind("red", ui.sbRed);
        bind("green", ui.sbGreen);
        bind("blue", ui.sbBlue);
    }
};

}  // namespace

QWidget* createBalancePanel()
{
    return new DlgConvertRGB;
}
