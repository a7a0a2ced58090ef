/*
 * Binds the controls for a vignette's power, radius, offsets and colour to their parameters. The
 * colour starts as black until parameters or the user change it.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_vignette.h"

namespace {

class DlgConvertVignette : public BoundPanel {
public:
    DlgConvertVignette()
    {
        Ui::DlgConvertVignetteClass ui;
        ui.setupUi(this);
        ui.cpColor->setCurrentColor(Qt::black);
        bind("power", ui.sbPower);
        bind("radius", ui.sbRadius);
        bind("xoffset", ui.sbXOffset);
        bind("yoffset", ui.sbYOffset);
        bind("color", ui.cpColor);
    }
};

}  // namespace

QWidget* createVignettePanel()
{
    return new DlgConvertVignette;
}
