/*
 * Offers four exclusive JPEG 2000 modes: lossless, by quality, by rate or by file size. The
 * controls of a mode are enabled only while its button is checked, but the values of all three
 * lossy modes are bound.
 */
#include "app/formatdlg/write/writepanels.h"
#include "ui_writejp2k.h"

namespace {

class DlgWriteJP2K : public DlgWriteSettingsPanel {
public:
    DlgWriteJP2K()
    {
        Ui::DlgWriteJP2KClass ui;
        ui.setupUi(this);
        pair(ui.hsJp2Quality, ui.sbJp2Quality);
        enableWith(ui.rbJp2Quality, {ui.hsJp2Quality, ui.sbJp2Quality, ui.label_14, ui.label_15});
        enableWith(ui.rbJp2Rate, {ui.sbJp2Rate});
        enableWith(ui.rbJp2Size, {ui.sbJp2Size});

        // The position of rbJp2Lossless in the list below; the two must change together.
        const int lossless = 0;
        bind(&TVKSaveSettings::JP2KMode, {ui.rbJp2Lossless, ui.rbJp2Quality, ui.rbJp2Rate, ui.rbJp2Size},
             lossless);
        bind(&TVKSaveSettings::JP2KQuality, ui.sbJp2Quality);
        bind(&TVKSaveSettings::JP2KRatio, ui.sbJp2Rate);
        bind(&TVKSaveSettings::JP2KFileSize, ui.sbJp2Size);
        report({ui.sbJp2Quality, ui.rbJp2Lossless, ui.rbJp2Quality, ui.rbJp2Rate, ui.rbJp2Size});
    }
};

}  // namespace

DlgWriteSettingsPanel* createJp2kPanel()
{
    return new DlgWriteJP2K;
}
