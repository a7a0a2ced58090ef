/*
 * Builds a panel of three numbers, each shown by a slider and a spin box without a reset button;
 * just the boxes are bound, so each number is stored once.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_unsharp.h"

namespace {

class DlgConvertUnsharp : public BoundPanel {
public:
    DlgConvertUnsharp()
    {
        Ui::DlgConvertUnsharp ui;
        ui.setupUi(this);
        pair(ui.hsRadius, ui.sbRadius, nullptr);
        pair(ui.hsAmount, ui.sbAmount, nullptr);
        pair(ui.hsThreshold, ui.sbThreshold, nullptr);
        bind("radius", ui.sbRadius);
        bind("amount", ui.sbAmount);
        bind("threshold", ui.sbThreshold);
    }
};

}  // namespace

QWidget* createUnsharpPanel()
{
    return new DlgConvertUnsharp;
}
