/*
 * Edits a crop given either as a rectangle or as margins. Each method has four spin boxes, and
 * both sets share the keys "value_1" to "value_4", which belong to the checked method. So "method"
 * has to be bound first, or the values would go into the wrong boxes.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_crop.h"

namespace {

class DlgConvertCrop : public BoundPanel {
public:
    DlgConvertCrop()
    {
        Ui::DlgConvertCropClass ui;
        ui.setupUi(this);
        const std::vector<QSpinBox*> rectangle = {ui.sbX, ui.sbY, ui.sbW, ui.sbH};
        // Entry i of either list belongs to keys[i], so the order is fixed by the scripts:
        // "value_3" is sbW or sbL.
        const std::vector<QSpinBox*> margins = {ui.sbT, ui.sbB, ui.sbL, ui.sbR};
        connect(ui.rbPosition, &QRadioButton::toggled, this, [=](bool isRectangle) {
            for (QSpinBox* const box : rectangle)
                box->setEnabled(isRectangle);
            for (QSpinBox* const box : margins)
                box->setEnabled(!isRectangle);
        });

        // The four values are those of the chosen method; the other boxes keep theirs.
        bind("method", {ui.rbPosition, ui.rbEdge});
        const QRadioButton* const byRectangle = ui.rbPosition;
        const char* const keys[] = {"value_1", "value_2", "value_3", "value_4"};
        for (int i = 0; i < 4; ++i) {
            // The lambdas copy this pointer to a string literal, which outlives the local array.
            const char* const key = keys[i];
            QSpinBox *const ofRectangle = rectangle[i], *const ofMargins = margins[i];
            // Checks the button at each call, so that reading and writing follow the current
            // method.
            const auto box = [=] { return byRectangle->isChecked() ? ofRectangle : ofMargins; };
            bind([=](ParamList& params) { params[key] = box()->value(); },
                 [=](const ParamList& params) { box()->setValue(params[key].toInt()); });
            report({ofRectangle, ofMargins});
        }
    }
};

}  // namespace

QWidget* createCropPanel()
{
    return new DlgConvertCrop;
}
