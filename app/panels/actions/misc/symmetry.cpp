/*
 * Builds a panel with a symmetry method, an angle and a number of sides; the last two can be
 * edited only for the kaleidoscope.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_symmetry.h"

namespace {

// The position in the method list, so the entries in the form must keep their order.
const int kaleidoscope = 3;

class DlgConvertSymetry : public BoundPanel {
public:
    DlgConvertSymetry()
    {
        Ui::DlgConvertSymetry ui;
        ui.setupUi(this);
        connect(ui.cbMethod, QOverload<int>::of(&QComboBox::currentIndexChanged), this, [ui](int method) {
            ui.sbSides->setEnabled(method == kaleidoscope);
            ui.sbAngle->setEnabled(method == kaleidoscope);
        });
        bind("method", ui.cbMethod);
        bind("angle", ui.sbAngle);
        bind("sides", ui.sbSides);
    }
};

}  // namespace

QWidget* createSymmetryPanel()
{
    return new DlgConvertSymetry;
}
