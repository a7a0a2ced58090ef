/*
 * Builds a panel with a mode, a colour and a ratio; none depends on another, so three plain
 * bindings are enough.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_aspectpad.h"

namespace {

class DlgConvertAspectPad : public BoundPanel {
public:
    DlgConvertAspectPad()
    {
        Ui::DlgConvertAspectPadClass ui;
        ui.setupUi(this);
        bind("mode", ui.cbMode);
        bind("color", ui.cpColor);
        bind("ratio", ui.sbRatio);
    }
};

}  // namespace

QWidget* createAspectPadPanel()
{
    return new DlgConvertAspectPad;
}
