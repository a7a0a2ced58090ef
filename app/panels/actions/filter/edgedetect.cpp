/*
 * Builds a panel with one parameter, "type", which a plain binding keeps in a widget of the form.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_edgedetect.h"

namespace {

class DlgConvertEdge : public BoundPanel {
public:
    DlgConvertEdge()
    {
        Ui::DlgConvertEdgeClass ui;
        ui.setupUi(this);
        bind("type", ui.cbType);
    }
};

}  // namespace

QWidget* createEdgePanel()
{
    return new DlgConvertEdge;
}
