/*
 * Edits hue, lightness and saturation, with an option to colorize. Sliders and reset buttons act
 * through pair(), while the spin boxes and the check box are what bind() stores.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_hls.h"

namespace {

class DlgConvertHLS : public BoundPanel {
public:
    DlgConvertHLS()
    {
        Ui::DlgConvertHLSClass ui;
        ui.setupUi(this);
        pair(ui.hsHue, ui.sbHue, ui.tbReset1);
        pair(ui.hsLight, ui.sbLight, ui.tbReset2);
        pair(ui.hsSat, ui.sbSat, ui.tbReset3);
        bind("hue", ui.sbHue);
        bind("lightness", ui.sbLight);
        bind("saturation", ui.sbSat);
        bind("colorize", ui.cbColorize);
    }
};

}  // namespace

QWidget* createHlsPanel()
{
    return new DlgConvertHLS;
}
