/*
 * Builds a panel with red, green, blue and saturation amounts, a colorize check box and a colour.
 * The sliders are joined to spin boxes, and the boxes are what gets bound to the parameter keys.
 * The form object lives only during construction, so the lambdas capture the button pointer
 * instead.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_monomixer.h"

namespace {

class DlgConvertBlackWhite : public BoundPanel {
public:
    DlgConvertBlackWhite()
    {
        Ui::DlgConvertBlackWhite ui;
        ui.setupUi(this);
        pair(ui.hsSaturation, ui.sbSaturation, nullptr);
        pair(ui.hsRed, ui.sbRed, nullptr);
        pair(ui.hsGreen, ui.sbGreen, nullptr);
        pair(ui.hsBlue, ui.sbBlue, nullptr);
        bind("red", ui.sbRed);
        bind("green", ui.sbGreen);
        bind("blue", ui.sbBlue);
        bind("colorize", ui.cbColorize);
        MyColorButton* const button = ui.cpColor;
        button->setCurrentColor(Qt::white);
        const auto writeColor = [=](const ParamList& params) {
            // A value that does not convert to a colour gives an invalid QColor, which becomes
            // white, the starting colour.
            const QColor color = params["color"].value<QColor>();
            button->setCurrentColor(color.isValid() ? color : Qt::white);
        };
        bind([=](ParamList& params) { params["color"] = button->currentColor(); }, writeColor);
        report({button});
        bind("saturation", ui.sbSaturation);
    }
};

}  // namespace

QWidget* createMonoMixerPanel()
{
    return new DlgConvertBlackWhite;
}
