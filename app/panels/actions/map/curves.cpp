/*
 * Connects the curve editor with the parameters, either as one luminosity curve or as separate
 * colour curves. The buttons only switch the editor's mode; reading asks the editor how many
 * curves it has and collects their points.
 */
#include "app/convert/actions/map/curveparams.h"
#include "app/panels/actions/boundpanel.h"
#include "ui_curves.h"

namespace {

class DlgConvertCurves : public BoundPanel {
public:
    DlgConvertCurves()
    {
        Ui::DlgCurves ui;
        ui.setupUi(this);
        CurvesView* const editor = ui.widget;
        // The first argument is true as soon as one channel is chosen: the red button passes true,
        // true, false, false, and luminosity passes false four times.
        const auto addMode = [=](const QToolButton* button, bool red, bool green, bool blue) {
            connect(button, &QToolButton::clicked, editor,
                    [=] { editor->setRGBMode(red || green || blue, red, green, blue); });
        };
        addMode(ui.tbLuminosity, false, false, false);
        addMode(ui.tbRGB, true, true, true);
        addMode(ui.tbRed, true, false, false);
        addMode(ui.tbGreen, false, true, false);
        addMode(ui.tbBlue, false, false, true);
        connect(ui.pbReset, &QPushButton::clicked, editor, &CurvesView::reset);
        connect(editor, &CurvesView::updated, this, &DlgConvertPanel::settingsChanged);

        const auto read = [=](ParamList& params) {
            QVector<ToneCurve> curves;
            for (int number = 0; number < editor->getNumberOfCurves(); ++number)
                curves += editor->getCtrlPoints(number);
            writeCurves(curves, params);
        };
        const auto write = [=](const ParamList& params) {
            const QVector<ToneCurve> curves = readCurves(params);
            // Parameters without curves leave the editor as it is.
            if (curves.isEmpty())
                return;
            (curves.size() == 1 ? ui.tbLuminosity : ui.tbRGB)->setChecked(true);
            // setChecked() doesn't emit clicked, so the mode must be set here too. It comes before
            // the points, which are numbered by curve within the mode: one curve means luminosity,
            // more mean RGB.
            editor->setRGBMode(curves.size() > 1, true, true, true);
            for (int number = 0; number < curves.size(); ++number)
                editor->setCtrlPoints(number, curves[number]);
        };
        bind(read, write);
    }
};

}  // namespace

QWidget* createCurvesPanel()
{
    return new DlgConvertCurves;
}
