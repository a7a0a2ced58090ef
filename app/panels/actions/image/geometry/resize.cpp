/*
 * Edits the target size for resizing a picture in one of seven modes, with the unit, the filter
 * and related options. The width, the height and the single side each have a SizeField, and
 * showFields() shows those that the mode uses. readSize() and writeSize() translate between these
 * fields and the parameters: a single side is stored as "width", and megapixels have a key of
 * their own. The mode and the unit have to be set before the sizes, since they decide which box
 * receives a value.
 */
#include "app/convert/actions/image/lengths.h"
#include "app/panels/actions/boundpanel.h"
#include "app/panels/actions/image/geometry/sizefields.h"
#include "ui_resize.h"

namespace {

enum Mode { fit = 0, fill, longestSide, shortestSide, megapixels, givenWidth, givenHeight };  // in list order

// Indexed by Mode, so both lists have to change together: fill is entry 1 and stored as 4,
// longestSide is entry 2 and stored as 1.
const int modeCodes[] = {0, 4, 1, 2, 3, 5, 6};  // the "mode" parameter for each Mode

class DlgConvertResize : public BoundPanel {
public:
    DlgConvertResize()
    {
        ui.setupUi(this);
        // "resample" stores the index, so scripts depend on this order: Lanczos is 5. A new filter
        // belongs at the end.
        ui.cbResample->addItems({"Hermite", "Gaussian", "Bell", "BSpline", "Mitchell", "Lanczos", "Hanning",
                                 "Cubic", "Lanczos2"});
        ui.cbResample->setCurrentText("Lanczos");
        m_width = {ui.lWidth, ui.sbWInt, ui.sbWIntP, ui.sbWDbl};
        m_height = {ui.lHeight, ui.sbHInt, ui.sbHIntP, ui.sbHDbl};
        m_side = {ui.lSize, ui.sbSInt, ui.sbSIntP, ui.sbSDbl};
        const auto indexChanged = QOverload<int>::of(&QComboBox::currentIndexChanged);
        connect(ui.cbMode, indexChanged, this, &DlgConvertResize::showFields);
        connect(ui.cbUnit, indexChanged, this, &DlgConvertResize::showFields);
        addPresetSizes(ui.cbPreset, ui.cbUnit, m_width, m_height);
        // The signals report just changes, so the first layout needs this call.
        showFields();

        bind([this](ParamList& params) { readSize(params); },
             [this](const ParamList& params) { writeSize(params); });
        report({ui.cbMode, ui.sbWInt, ui.sbWIntP, ui.sbWDbl, ui.sbHInt, ui.sbHIntP, ui.sbHDbl, ui.sbSInt,
                ui.sbSIntP, ui.sbSDbl, ui.sbISize});
        // readSize() leaves the unit out, so this binding stores it. writeSize() still sets it by
        // itself, because it needs the unit earlier.
        bind("unit", ui.cbUnit);
        bind("ratio", ui.cbRatio);
        bind("orientation", ui.cbOrient);
        bind("enlarge", ui.cbEnlarge);
        bind("resample", ui.cbResample);
        bind("gamma_correct", ui.cbGammaCorrect);
    }

private:
    bool hasSide() const
    {
        return ui.cbMode->currentIndex() == longestSide || ui.cbMode->currentIndex() == shortestSide;
    }

    // True for megapixels too, although their number is in "sizeM".
    bool hasOneSize() const { return hasSide() || ui.cbMode->currentIndex() == megapixels; }

    void showFields()
    {
        const int mode = ui.cbMode->currentIndex(), unit = ui.cbUnit->currentIndex();
        const bool hasBox = mode == fit || mode == fill;
        m_width.setVisible(hasBox || mode == givenWidth, unit);
        m_height.setVisible(hasBox || mode == givenHeight, unit);
        m_side.setVisible(hasSide(), unit);
        ui.lISize->setVisible(mode == megapixels);
        ui.sbISize->setVisible(mode == megapixels);
        ui.cbUnit->setVisible(mode != megapixels);
        for (QWidget* const widget : {static_cast<QWidget*>(ui.cbPreset), static_cast<QWidget*>(ui.lPreset)})
            widget->setEnabled(hasBox);
        ui.cbRatio->setVisible(hasBox);
        ui.cbOrient->setVisible(hasBox);

        // Place the unit next to the first visible size field.
        const int widthRow = 3;
        ui.gridLayout->removeWidget(ui.cbUnit);
        // The rows are 3 for the width, 4 for the height and 5 for the side: givenHeight gives 3 +
        // 1 = 4.
        ui.gridLayout->addWidget(ui.cbUnit, widthRow + (mode == givenHeight ? 1 : hasSide() ? 2 : 0), 2);
    }

    void readSize(ParamList& params) const
    {
        const int mode = ui.cbMode->currentIndex(), unit = ui.cbUnit->currentIndex();
        // Needs a selected entry, as the list index goes straight into the table.
        params["mode"] = modeCodes[mode];
        params["width"] = (hasOneSize() ? m_side : m_width).value(unit);
        // With a single size the height is still written: as an integer 0 for pixels, as 0.0 for
        // other units.
        params["height"] =
            hasOneSize() ? (unit == unitPixels ? QVariant(0) : QVariant(0.0)) : m_height.value(unit);
        if (mode == megapixels)
            params["sizeM"] = ui.sbISize->value();
    }

    void writeSize(const ParamList& params)
    {
        // Looks up the position of the code: 4 is at position 1, which is fill. An unknown code,
        // such as 9, becomes fit.
        const auto code = std::find(std::begin(modeCodes), std::end(modeCodes), params["mode"].toInt());
        ui.cbMode->setCurrentIndex(code == std::end(modeCodes) ? fit : int(code - modeCodes));
        select(ui.cbUnit, params["unit"]);
        // Read back from the combo box, because select() replaces an index that isn't there by the
        // first.
        const int unit = ui.cbUnit->currentIndex();
        if (ui.cbMode->currentIndex() == megapixels)
            ui.sbISize->setValue(params["sizeM"].toDouble());
        // Asks for the mode just set above, so the value goes into the fields which that mode
        // shows.
        if (hasOneSize()) {
            m_side.setValue(unit, params["width"]);
        } else {
            m_width.setValue(unit, params["width"]);
            m_height.setValue(unit, params["height"]);
        }
    }

    Ui::DlgConvertResizeClass ui;
    SizeField m_width, m_height, m_side;
};

}  // namespace

QWidget* createResizePanel()
{
    return new DlgConvertResize;
}
