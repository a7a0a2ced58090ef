/*
 * Shows the HEIC quality as a slider and a spin box; the box alone is bound and reported, since
 * the slider follows it.
 */
#include "app/formatdlg/write/writepanels.h"
#include "ui_writeheic.h"

namespace {

class DlgWriteHeic : public DlgWriteSettingsPanel {
public:
    DlgWriteHeic()
    {
        Ui::DlgWriteHeic ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        bind(&TVKSaveSettings::HeicQuality, ui.sbQuality);
        report({ui.sbQuality});
    }
};

}  // namespace

DlgWriteSettingsPanel* createHeicPanel()
{
    return new DlgWriteHeic;
}
