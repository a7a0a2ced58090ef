/*
 * Builds a panel with a method, three amounts for scale, randomness and edges, and a fade check
 * box. The amounts have sliders and reset buttons.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_crystallize.h"

namespace {

class DlgConvertCrystallize : public BoundPanel {
public:
    DlgConvertCrystallize()
    {
        Ui::DlgConvertCrystallize ui;
        ui.setupUi(this);
        const double usualScale = 16;
        // Scale passes its own default of 16, while the other two rely on the default of pair.
        pair(ui.hsScale, ui.sbScale, ui.tbResetScale, usualScale);
        pair(ui.hsRandom, ui.sbRandom, ui.tbResetRandom);
        pair(ui.hsEdges, ui.sbEdges, ui.tbResetEdges);
        bind("method", ui.cbMethod);
        bind("scale", ui.sbScale);
        bind("random", ui.sbRandom);
        bind("edge", ui.sbEdges);
        bind("fade", ui.cbFade);
    }
};

}  // namespace

QWidget* createCrystallizePanel()
{
    return new DlgConvertCrystallize;
}
