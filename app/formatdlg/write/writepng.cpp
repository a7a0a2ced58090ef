/*
 * Binds interlacing, compression level and filter of PNG to the form and announces a change to any
 * of them; the options do not depend on each other.
 */
#include "app/formatdlg/write/writepanels.h"
#include "ui_writepng.h"

namespace {

class DlgWritePNG : public DlgWriteSettingsPanel {
public:
    DlgWritePNG()
    {
        ui.setupUi(this);
        bind(&TVKSaveSettings::PNGInterlaced, ui.cbPngInter);
        bind(&TVKSaveSettings::PNGCompressionLevel, ui.sbPngComp);
        bind(&TVKSaveSettings::PNGFilter, ui.cbPngFilter);
        report({ui.cbPngInter, ui.sbPngComp, ui.cbPngFilter});
    }

private:
    Ui::DlgWritePNGClass ui;
};

}  // namespace

DlgWriteSettingsPanel* createPngPanel()
{
    return new DlgWritePNG;
}
