/*
 * Builds a panel with a black and a white level, joining slider, spin box and reset button for
 * both; white passes 255 as its default.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_points.h"

namespace {

class DlgConvertPoints : public BoundPanel {
public:
    DlgConvertPoints()
    {
        Ui::DlgConvertPointsClass ui;
        ui.setupUi(this);
        pair(ui.hsBlack, ui.sbBlack, ui.tbReset1);
        pair(ui.hsWhite, ui.sbWhite, ui.tbReset2, 255);
        bind("black", ui.sbBlack);
        bind("white", ui.sbWhite);
    }
};

}  // namespace

QWidget* createPointsPanel()
{
    return new DlgConvertPoints;
}
