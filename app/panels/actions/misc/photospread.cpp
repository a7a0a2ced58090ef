/*
 * Builds a panel with a count and an angle. Both can be set by slider or spin box, have no reset
 * button, and are read from the box.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_photospread.h"

namespace {

class DlgConvertPhotoSpread : public BoundPanel {
public:
    DlgConvertPhotoSpread()
    {
        Ui::DlgConvertPhotoSpread ui;
        ui.setupUi(this);
        pair(ui.hsCount, ui.sbCount, nullptr);
        pair(ui.hsAngle, ui.sbAngle, nullptr);
        bind("count", ui.sbCount);
        bind("angle", ui.sbAngle);
    }
};

}  // namespace

QWidget* createPhotoSpreadPanel()
{
    return new DlgConvertPhotoSpread;
}
