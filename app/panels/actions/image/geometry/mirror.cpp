/*
 * Builds a panel that stores the mirror direction as a button index: 0 for rbVert, 1 for rbHorz.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_mirror.h"

namespace {

class DlgConvertMirror : public BoundPanel {
public:
    DlgConvertMirror()
    {
        Ui::DlgConvertMirrorClass ui;
        ui.setupUi(this);
        bind("method", {ui.rbVert, ui.rbHorz});
    }
};

}  // namespace

QWidget* createMirrorPanel()
{
    return new DlgConvertMirror;
}
