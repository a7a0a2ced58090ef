/*
 * Builds a panel with a colour and a "smooth" setting, which don't depend on each other, so two
 * plain bindings suffice.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_deskew.h"

namespace {

class DlgConvertAutoDeskew : public BoundPanel {
public:
    DlgConvertAutoDeskew()
    {
        Ui::DlgConvertAutoDeskew ui;
        ui.setupUi(this);
        bind("color", ui.cpColor);
        bind("smooth", ui.cbSmooth);
    }
};

}  // namespace

QWidget* createDeskewPanel()
{
    return new DlgConvertAutoDeskew;
}
