/*
 * Offers JPEG XL either lossless or with a quality, plus the effort. The quality controls are
 * enabled only while the quality button is checked.
 */
#include "app/formatdlg/write/writepanels.h"
#include "ui_writejpegxl.h"

namespace {

class DlgWriteJPEGXL : public DlgWriteSettingsPanel {
public:
    DlgWriteJPEGXL()
    {
        Ui::DlgWriteJPEGXLClass ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        enableWith(ui.rbQuality, {ui.hsQuality, ui.sbQuality, ui.label_14, ui.label_15});

        // One flag stands behind two radio buttons, so a pair of functions translates it. They
        // copy ui, a set of pointers, because the local one is gone when they run.
        bind(
            [ui](const TVKSaveSettings& s) {
                (s.JpegXLLossless ? ui.rbLossless : ui.rbQuality)->setChecked(true);
            },
            [ui](TVKSaveSettings& s) { s.JpegXLLossless = ui.rbLossless->isChecked(); });
        bind(&TVKSaveSettings::JpegXLQuality, ui.sbQuality);
        bind(&TVKSaveSettings::JpegXLEffort, ui.sbCompression);
        report({ui.sbQuality, ui.rbQuality, ui.sbCompression});
    }
};

}  // namespace

DlgWriteSettingsPanel* createJpegXlPanel()
{
    return new DlgWriteJPEGXL;
}
