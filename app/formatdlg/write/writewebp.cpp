/*
 * Builds the panel of WebP options by pairing widgets with fields of TVKSaveSettings, all within
 * the constructor.
 */
#include "app/formatdlg/write/writepanels.h"
#include "ui_writewebp.h"

namespace {

class DlgWriteWebP : public DlgWriteSettingsPanel {
public:
    DlgWriteWebP()
    {
        // A local is enough: it holds only pointers, and the widgets belong to the panel. No
        // method needs them later, unlike in the TIFF panel.
        Ui::DlgWriteWebPClass ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        enableWith(ui.rbQuality, {ui.hsQuality, ui.sbQuality, ui.label_7, ui.label_8});
        enableWith(ui.rbSize, {ui.sbSize});

        // The position of rbLossless among the three buttons bound to WebPMethod, counted from 0.
        // Keep both in step when reordering them.
        const int lossless = 2;
        bind(&TVKSaveSettings::WebPQuality, ui.sbQuality);
        bind(&TVKSaveSettings::WebPFileSize, ui.sbSize);
        bind(&TVKSaveSettings::WebPMethod, {ui.rbQuality, ui.rbSize, ui.rbLossless}, lossless);
        bind(&TVKSaveSettings::WebPCompress, ui.sbCompress);
        bind(&TVKSaveSettings::WebPStrength, ui.sbStrength);
        bind(&TVKSaveSettings::WebPSharpness, ui.sbSharpness);
        bind(&TVKSaveSettings::WebPPreset, ui.cbPreset);
        bind(&TVKSaveSettings::WebPSharpYuv, ui.cbUseSharpYuv);
        report({ui.sbQuality, ui.rbQuality, ui.rbSize, ui.rbLossless, ui.sbStrength, ui.sbCompress,
                ui.sbSharpness, ui.sbSize, ui.cbPreset});
    }
};

}  // namespace

DlgWriteSettingsPanel* createWebpPanel()
{
    return new DlgWriteWebP;
}
