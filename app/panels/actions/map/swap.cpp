/*
 * Builds a panel that chooses a new order of the colour channels, bound to "method". Three
 * channels have six orders; the unchanged one is left out, so five are listed. The names are
 * looked up in the "Convert" translation context, so changing a text or the context loses its
 * translation.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_swap.h"

namespace {

class DlgConvertSwap : public BoundPanel {
public:
    DlgConvertSwap()
    {
        Ui::DlgConvertSwapClass ui;
        ui.setupUi(this);
        // The names say where red, green and blue go.
        ui.cbTo->addItems({QCoreApplication::translate("Convert", "Red-Blue-Green"),
                           QCoreApplication::translate("Convert", "Blue-Green-Red"),
                           QCoreApplication::translate("Convert", "Blue-Red-Green"),
                           QCoreApplication::translate("Convert", "Green-Red-Blue"),
                           QCoreApplication::translate("Convert", "Green-Blue-Red")});
        bind("method", ui.cbTo);
    }
};

}  // namespace

QWidget* createSwapPanel()
{
    return new DlgConvertSwap;
}
