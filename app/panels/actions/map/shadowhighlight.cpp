/*
 * Builds a panel with a shadow and a highlight amount. Both have a slider, a spin box and a reset
 * button, and the box supplies the parameter.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_shadowhighlight.h"

namespace {

class DlgConvertShadow : public BoundPanel {
public:
    DlgConvertShadow()
    {
        Ui::DlgConvertShadowClass ui;
        ui.setupUi(this);
        pair(ui.hsShadow, ui.sbShadow, ui.tbReset1);
        pair(ui.hsHighlight, ui.sbHighlight, ui.tbReset2);
        bind("shadow", ui.sbShadow);
        bind("highlight", ui.sbHighlight);
    }
};

}  // namespace

QWidget* createShadowHighlightPanel()
{
    return new DlgConvertShadow;
}
