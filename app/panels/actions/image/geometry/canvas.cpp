/*
 * Edits the new size of a canvas, the position of the picture and the background. The width and
 * the height each have three spin boxes, grouped in a SizeField, and showFields() tells it the
 * unit and whether the mode needs a size at all. Relative and absolute sizes share the same boxes:
 * toggling the check box exchanges their contents with m_otherSizes. That swap is why the order of
 * the steps matters in onRelativeChecked(), in writeSizes() and for the preset connections.
 */
#include "app/panels/actions/boundpanel.h"
#include "app/panels/actions/image/corners.h"
#include "app/panels/actions/image/geometry/sizefields.h"
#include "ui_canvas.h"

namespace {

// Used with a minus sign as the lowest relative size. The upper limits stay those of the form.
const int largestSize = 99999;

class DlgConvertCanvas : public BoundPanel {
public:
    DlgConvertCanvas()
    {
        ui.setupUi(this);
        addCorners(ui.cbPixel);
        ui.cpColor->setCurrentColor(Qt::white);
        m_width = {ui.lWidth, ui.sbWInt, ui.sbWIntP, ui.sbWDbl};
        m_height = {ui.lHeight, ui.sbHInt, ui.sbHIntP, ui.sbHDbl};
        // The first toggle of the check box brings these zeros into the boxes.
        m_otherSizes = {0, 0, 0, 0};
        const auto indexChanged = QOverload<int>::of(&QComboBox::currentIndexChanged);
        connect(ui.cbMode, indexChanged, this, &DlgConvertCanvas::showFields);
        connect(ui.cbUnit, indexChanged, this, &DlgConvertCanvas::showFields);
        connect(ui.cbRelative, &QCheckBox::toggled, this, &DlgConvertCanvas::onRelativeChecked);
        // Toggling replaces the sizes in the boxes, so a preset chosen earlier no longer describes
        // them.
        connect(ui.cbRelative, &QCheckBox::toggled, this, [this] { ui.cbPreset->setCurrentIndex(0); });
        // Connected before addPresetSizes() is called: slots run in the order of their connection,
        // so a slot added there finds the swap done. The other way round, the swap would replace
        // the preset's sizes. Index 0 means no preset.
        connect(ui.cbPreset, indexChanged, this, [this](int index) {
            if (index > 0)
                ui.cbRelative->setChecked(false);
        });
        addPresetSizes(ui.cbPreset, ui.cbUnit, m_width, m_height);
        showFields();

        bind("mode", ui.cbMode);
        bind([this](ParamList& params) { readSizes(params); },
             [this](const ParamList& params) { writeSizes(params); });
        report(
            {ui.sbWInt, ui.sbHInt, ui.sbWIntP, ui.sbHIntP, ui.sbWDbl, ui.sbHDbl, ui.cbUnit, ui.cbRelative});
        bind("ratio", ui.cbRatio);
        bind("orientation", ui.cbOrient);
        bindBackground();
        bind("position", ui.cbPosition);
    }

private:
    // The contents of the four boxes that are swapped. sbWIntP and sbHIntP aren't among them, so
    // they keep their values when the check box is toggled.
    struct Sizes {
        int width, height;
        double printWidth, printHeight;
    };

    // Relative and absolute sizes are kept separately; toggling the check box swaps them.
    void onRelativeChecked(bool isRelative)
    {
        // Read the boxes before touching their limits: raising the minimum to 0 would turn a
        // relative -20 into 0 before it is saved.
        const Sizes shown = {ui.sbWInt->value(), ui.sbHInt->value(), ui.sbWDbl->value(), ui.sbHDbl->value()};
        const int lowest = isRelative ? -largestSize : 0;
        for (QSpinBox* const box : {ui.sbWInt, ui.sbHInt})
            box->setMinimum(lowest);
        for (QDoubleSpinBox* const box : {ui.sbWDbl, ui.sbHDbl})
            box->setMinimum(lowest);
        // The minimum has to be set by now. With a limit of 0, a saved relative size of -20 would
        // come back as 0.
        ui.sbWInt->setValue(m_otherSizes.width);
        ui.sbHInt->setValue(m_otherSizes.height);
        ui.sbWDbl->setValue(m_otherSizes.printWidth);
        ui.sbHDbl->setValue(m_otherSizes.printHeight);
        m_otherSizes = shown;
    }

    void showFields()
    {
        const bool hasSize = ui.cbMode->currentIndex() == 0;  // the other modes make squares
        m_width.setVisible(hasSize, ui.cbUnit->currentIndex());
        m_height.setVisible(hasSize, ui.cbUnit->currentIndex());
        for (QWidget* const widget :
             std::initializer_list<QWidget*>{ui.cbUnit, ui.cbRelative, ui.cbRatio, ui.cbOrient})
            widget->setVisible(hasSize);
        // The preset stays visible and is just disabled, unlike the fields above.
        ui.lPreset->setEnabled(hasSize);
        ui.cbPreset->setEnabled(hasSize);
    }

    void readSizes(ParamList& params) const
    {
        // All six sizes are stored whatever the unit, so those of the units not shown survive too.
        // The swapped-out set in m_otherSizes is not stored.
        params["width"] = ui.sbWInt->value();
        params["height"] = ui.sbHInt->value();
        params["width2"] = ui.sbWIntP->value();
        params["height2"] = ui.sbHIntP->value();
        params["width3"] = ui.sbWDbl->value();
        params["height3"] = ui.sbHDbl->value();
        params["unit"] = ui.cbUnit->currentIndex();
        params["relative"] = ui.cbRelative->isChecked();
    }

    // Set the sizes last, because toggling "relative" swaps them.
    void writeSizes(const ParamList& params)
    {
        select(ui.cbUnit, params["unit"]);
        // A toggle also moves the limits: a relative width of -50 needs the minimum of -99999, or
        // the box would take it as 0.
        ui.cbRelative->setChecked(params["relative"].toBool());
        ui.sbWInt->setValue(params["width"].toInt());
        ui.sbHInt->setValue(params["height"].toInt());
        ui.sbWIntP->setValue(params["width2"].toDouble());
        ui.sbHIntP->setValue(params["height2"].toDouble());
        ui.sbWDbl->setValue(params["width3"].toDouble());
        ui.sbHDbl->setValue(params["height3"].toDouble());
    }

    // The colour is opaque; its alpha has a separate key. Older scripts lack the corner pixel keys.
    void bindBackground()
    {
        const auto read = [this](ParamList& params) {
            params["color"] = ui.cpColor->currentColor();
            params["colorFlag"] = ui.rbPixel->isChecked();
            params["colorAt"] = ui.cbPixel->currentIndex();
        };
        const auto write = [this](const ParamList& params) {
            QColor color = params["color"].value<QColor>();
            // An invalid colour, as from a missing key, is passed on unchanged.
            if (color.isValid())
                color.setAlpha(255);
            ui.cpColor->setCurrentColor(color);
            // Without "colorFlag" the given colour is chosen, and the corner keeps its current
            // entry.
            const QVariant* const takesPixel = params.find("colorFlag");
            const bool isPixel = takesPixel && takesPixel->toBool();
            (isPixel ? ui.rbPixel : ui.rbColor)->setChecked(true);
            if (takesPixel)
                select(ui.cbPixel, params["colorAt"]);
        };
        bind(read, write);
        // rbColor can be left out: the two buttons exclude each other, so rbPixel changes along
        // with it.
        report({ui.cpColor, ui.rbPixel, ui.cbPixel});
        bind("alpha", ui.sbAlpha);
    }

    Ui::DlgConvertCanvas ui;
    SizeField m_width, m_height;
    Sizes m_otherSizes;  // relative ones while absolute ones are shown, and the other way round
};

}  // namespace

QWidget* createCanvasPanel()
{
    return new DlgConvertCanvas;
}
