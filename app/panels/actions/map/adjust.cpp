/*
 * Edits brightness, contrast and gamma. Each slider is paired with a spin box and a reset button,
 * and only the spin boxes are bound, so they determine the stored values.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_adjust.h"

namespace {

class DlgConvertAdjust : public BoundPanel {
public:
    DlgConvertAdjust()
    {
        Ui::DlgConvertAdjustClass ui;
        ui.setupUi(this);
        pair(ui.hsBright, ui.sbBright, ui.tbReset1);
        pair(ui.hsContrast, ui.sbContrast, ui.tbReset2);
        pair(ui.hsGamma, ui.sbGamma, ui.tbReset3, 1);
        bind("brightness", ui.sbBright);
        bind("contrast", ui.sbContrast);
        bind("gamma", ui.sbGamma);
    }
};

}  // namespace

QWidget* createAdjustPanel()
{
    return new DlgConvertAdjust;
}
