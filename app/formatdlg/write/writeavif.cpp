/*
 * Offers the AVIF options, with separate lossless switches for colour and alpha. Each switch
 * disables the range controls it makes pointless, and the bindings carry the values between the
 * widgets and the save settings.
 */
#include "app/formatdlg/write/writepanels.h"
#include "ui_writeavif.h"

namespace {

class DlgWriteAvif : public DlgWriteSettingsPanel {
public:
    DlgWriteAvif()
    {
        // The struct only holds pointers to widgets that the panel owns, so it may go away when
        // the constructor ends.
        Ui::DlgWriteAvif ui;
        ui.setupUi(this);
        // The items carry no codes of their own, so their order must stay as it is.
        ui.cbFormat->addItems({"444", "422", "420"});
        enableWithout(ui.cbColorLossless, {ui.label_4, ui.sbColorMin, ui.label_5, ui.sbColorMax});
        enableWithout(ui.cbColorLossless, {ui.label_2, ui.cbFormat});  // only 444 loses nothing
        enableWithout(ui.cbAlphaLossless, {ui.label_6, ui.sbAlphaMin, ui.label_7, ui.sbAlphaMax});

        bind(&TVKSaveSettings::AvifFormat, ui.cbFormat);
        bind(&TVKSaveSettings::AvifSpeed, ui.sbSpeed);
        bind(&TVKSaveSettings::AvifColorLossless, ui.cbColorLossless);
        bind(&TVKSaveSettings::AvifColorMin, ui.sbColorMin);
        bind(&TVKSaveSettings::AvifColorMax, ui.sbColorMax);
        bind(&TVKSaveSettings::AvifAlphaLossless, ui.cbAlphaLossless);
        bind(&TVKSaveSettings::AvifAlphaMin, ui.sbAlphaMin);
        bind(&TVKSaveSettings::AvifAlphaMax, ui.sbAlphaMax);
        report({ui.cbFormat, ui.sbSpeed, ui.cbColorLossless, ui.sbColorMin, ui.sbColorMax, ui.cbAlphaLossless,
                ui.sbAlphaMin, ui.sbAlphaMax});
    }
};

}  // namespace

DlgWriteSettingsPanel* createAvifPanel()
{
    return new DlgWriteAvif;
}
