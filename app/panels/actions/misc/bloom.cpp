/*
 * Builds a panel with three bound inputs, for method, blur and opacity, which have no sliders and
 * do not affect one another here.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_bloom.h"

namespace {

class DlgConvertBloom : public BoundPanel {
public:
    DlgConvertBloom()
    {
        Ui::DlgConvertBloom ui;
        ui.setupUi(this);
        bind("method", ui.sbMethod);
        bind("blur", ui.sbBlur);
        bind("opacity", ui.sbOpacity);
    }
};

}  // namespace

QWidget* createBloomPanel()
{
    return new DlgConvertBloom;
}
