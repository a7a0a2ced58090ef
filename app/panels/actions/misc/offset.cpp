/*
 * Builds a panel that shifts a picture horizontally and vertically and chooses what happens to the
 * uncovered area: fill with a colour, repeat the edges or wrap around. The two distances are bound
 * spin boxes with sliders and reset buttons. The colour and the three radio buttons need their own
 * conversions, kept in two helpers.
 */
#include "app/panels/actions/boundpanel.h"
#include "libtvk/api/compose.h"
#include "ui_offset.h"

namespace {

class DlgConvertOffset : public BoundPanel {
public:
    DlgConvertOffset()
    {
        Ui::DlgConvertOffset ui;
        ui.setupUi(this);
        pair(ui.hsHorz, ui.sbHorz, ui.tbHorzReset);
        pair(ui.hsVert, ui.sbVert, ui.tbVertReset);
        bind("vert", ui.sbVert);
        bind("horz", ui.sbHorz);
        bindColour(ui.cpColor);
        bindMethod(ui.rbColor, ui.rbRepeat, ui.rbWrap);
    }

private:
    void bindColour(MyColorButton* button)
    {
        // White is both the starting colour and the replacement for a stored value that is not a
        // valid colour.
        button->setCurrentColor(Qt::white);
        bind([=](ParamList& params) { params["color"] = button->currentColor(); },
             [=](const ParamList& params) {
                 const QColor colour = params["color"].value<QColor>();
                 button->setCurrentColor(colour.isValid() ? colour : Qt::white);
             });
        report({button});
    }

    // The default is to wrap, but an unknown value selects fill.
    void bindMethod(QRadioButton* fill, QRadioButton* repeat, QRadioButton* wrap)
    {
        // Wrap is what remains if neither of the other buttons is checked, so it is also stored
        // when none is. The conversion to int stores a plain number and not a library type.
        const auto read = [=](ParamList& params) {
            params["method"] = int(fill->isChecked()     ? tvkOffsetFill
                                   : repeat->isChecked() ? tvkOffsetRepeatEdges
                                                         : tvkOffsetWrap);
        };
        // Fill takes the remaining case here, unlike in the reading direction, so a new method
        // needs a branch in both lambdas.
        const auto write = [=](const ParamList& params) {
            const int method = params["method"].toInt();
            (method == tvkOffsetRepeatEdges ? repeat
             : method == tvkOffsetWrap      ? wrap
                                            : fill)
                ->setChecked(true);
        };
        bind(read, write);
        report({fill, repeat, wrap});
    }
};

}  // namespace

QWidget* createOffsetPanel()
{
    return new DlgConvertOffset;
}
