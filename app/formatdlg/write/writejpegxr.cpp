/*
 * Binds quality, colour format and filter of JPEG XR to the form. The slider is only a second
 * handle for the quality box, which is what gets bound and reported.
 */
#include "app/formatdlg/write/writepanels.h"
#include "ui_writejpegxr.h"

namespace {

class DlgWriteJpegXR : public DlgWriteSettingsPanel {
public:
    DlgWriteJpegXR()
    {
        Ui::DlgWriteJpegXR ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        ui.cbColor->addItems({"YUV 444", "YUV 422 ", "YUV 420"});
        bind(&TVKSaveSettings::JpegXRQuality, ui.sbQuality);
        bind(&TVKSaveSettings::JpegXRColorFormat, ui.cbColor);
        bind(&TVKSaveSettings::JpegXRFilter, ui.cbFilter);
        report({ui.sbQuality, ui.cbColor, ui.cbFilter});
    }
};

}  // namespace

DlgWriteSettingsPanel* createJpegXrPanel()
{
    return new DlgWriteJpegXR;
}
