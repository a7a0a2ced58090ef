/*
 * Builds a panel with a power and two check boxes, sepia and shadow, which are bound independently
 * of one another.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_oldcamera.h"

namespace {

class DlgConvertOldCamera : public BoundPanel {
public:
    DlgConvertOldCamera()
    {
        Ui::DlgConvertOldCameraClass ui;
        ui.setupUi(this);
        bind("power", ui.sbPower);
        bind("sepia", ui.cbSepia);
        bind("shadow", ui.cbShadow);
    }
};

}  // namespace

QWidget* createOldCameraPanel()
{
    return new DlgConvertOldCamera;
}
