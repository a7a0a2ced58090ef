/*
 * Builds a panel with an x and a y resolution and a "keep" setting; nothing here ties x to y.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_dpi.h"

namespace {

class DlgConvertDpi : public BoundPanel {
public:
    DlgConvertDpi()
    {
        Ui::DlgConvertDpiClass ui;
        ui.setupUi(this);
        bind("x", ui.sbX);
        bind("y", ui.sbY);
        bind("keep", ui.cbSize);
    }
};

}  // namespace

QWidget* createDpiPanel()
{
    return new DlgConvertDpi;
}
