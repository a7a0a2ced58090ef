/*
 * Builds a panel with a border size, set by slider or spin box, and a colour that starts as white.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_border3d.h"

namespace {

class DlgConvert3DBorder : public BoundPanel {
public:
    DlgConvert3DBorder()
    {
        Ui::DlgConvert3DBorderClass ui;
        ui.setupUi(this);
        ui.cpColor->setCurrentColor(Qt::white);
        pair(ui.hsValue, ui.sbValue, nullptr);
        bind("size", ui.sbValue);
        bind("color", ui.cpColor);
    }
};

}  // namespace

QWidget* createBorder3DPanel()
{
    return new DlgConvert3DBorder;
}
