/*
 * Edits an automatic crop: what to compare with, either a corner pixel or a given colour, the
 * tolerance, and the edges to crop. The corner and the colour are both stored, whichever is
 * chosen. The four edge check boxes share one number, "direction".
 */
#include "app/panels/actions/boundpanel.h"
#include "app/panels/actions/image/corners.h"
#include "ui_autocrop.h"

namespace {

class DlgConvertAutoCrop : public BoundPanel {
public:
    DlgConvertAutoCrop()
    {
        Ui::DlgConvertAutoCropClass ui;
        ui.setupUi(this);
        addCorners(ui.cbPixel);
        // These two run when rbPixel changes, so the enabled states in the form have to match the
        // button checked there.
        connect(ui.rbPixel, &QRadioButton::toggled, ui.cbPixel, &QWidget::setEnabled);
        connect(ui.rbPixel, &QRadioButton::toggled, ui.cpColor, &QWidget::setDisabled);

        bind("method", {ui.rbPixel, ui.rbColor});
        bind("position", ui.cbPixel);
        bind("color", ui.cpColor);
        bind("tolerance", ui.sbTol);
        bindEdges({ui.cbTop, ui.cbBottom, ui.cbLeft, ui.cbRight});
    }

private:
    // One bit per edge. Older scripts lack the key, which means all edges.
    void bindEdges(const std::vector<QCheckBox*>& edges)
    {
        const auto read = [=](ParamList& params) {
            unsigned bits = 0;
            // The position in the list is the bit: top and left checked give 1 + 4 = 5.
            for (size_t i = 0; i < edges.size(); ++i)
                bits |= unsigned(edges[i]->isChecked()) << i;
            params["direction"] = bits;
        };
        const auto write = [=](const ParamList& params) {
            const QVariant* const bits = params.find("direction");
            // The shift binds tighter than &, so box i gets bit i: 5 checks top and left again.
            for (size_t i = 0; i < edges.size(); ++i)
                edges[i]->setChecked(!bits || bits->toUInt() >> i & 1);
        };
        bind(read, write);
        report({edges.begin(), edges.end()});
    }
};

}  // namespace

QWidget* createAutoCropPanel()
{
    return new DlgConvertAutoCrop;
}
