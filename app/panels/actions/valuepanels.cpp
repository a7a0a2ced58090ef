/*
 * Builds generic panels for actions that need just one or three numbers, so that these need no
 * form of their own. The caller gives labels and limits, which are applied to slider and spin box
 * before the two are paired. Integers use the same scale in both; fractions use a slider in
 * hundredths, because a QSlider holds only whole numbers.
 */
#include "app/panels/actions/valuepanels.h"

#include "app/panels/actions/boundpanel.h"
#include "ui_dblvalue.h"
#include "ui_dblvalues.h"
#include "ui_intvalue.h"

namespace {

const int hundredths = 100;

class DlgConvertIntValue : public BoundPanel {
public:
    explicit DlgConvertIntValue(const ValueRow<int>& row)
    {
        Ui::DlgConvertIntValueClass ui;
        ui.setupUi(this);
        // An empty label keeps the text of the form.
        if (!row.label.isEmpty())
            ui.lValue->setText(row.label);
        // Slider and box share one range without scaling, so one slider step is one unit.
        ui.hsValue->setRange(row.minimum, row.maximum);
        ui.sbValue->setRange(row.minimum, row.maximum);
        pair(ui.hsValue, ui.sbValue, ui.tbReset);
        bind("value", ui.sbValue);
    }
};

class DlgConvertDblValue : public BoundPanel {
public:
    explicit DlgConvertDblValue(const ValueRow<double>& row)
    {
        Ui::DlgConvertDblValueClass ui;
        ui.setupUi(this);
        if (!row.label.isEmpty())
            ui.lValue->setText(row.label);
        // The slider limits are the box limits times 100: -1.5 to 2.5 becomes -150 to 250. The
        // conversion cuts off anything finer than a hundredth.
        ui.hsValue->setRange(int(row.minimum * hundredths), int(row.maximum * hundredths));
        ui.sbValue->setRange(row.minimum, row.maximum);
        pair(ui.hsValue, ui.sbValue, ui.tbReset);
        bind("value", ui.sbValue);
    }
};

class DlgConvert3DblValues : public BoundPanel {
public:
    // Taking the arrays with their sizes lets the compiler reject a wrong number of rows, which
    // would not fit the three rows of the form. Row and key belong together by position.
    DlgConvert3DblValues(const ValueRow<double> (&rows)[3], const std::array<const char*, 3>& keys)
    {
        Ui::DlgConvert3DblValuesClass ui;
        ui.setupUi(this);
        addRow(rows[0], keys[0], ui.lVal1, ui.hsVal1, ui.sbVal1, ui.tbReset1);
        addRow(rows[1], keys[1], ui.lVal2, ui.hsVal2, ui.sbVal2, ui.tbReset2);
        addRow(rows[2], keys[2], ui.lVal3, ui.hsVal3, ui.sbVal3, ui.tbReset3);
    }

private:
    // Sets up one line of the form and binds its box to the key. The label is always replaced, so
    // an empty one leaves the line without text, unlike in the panels for one value.
    void addRow(const ValueRow<double>& row, const char* key, QLabel* label, QSlider* slider,
                QDoubleSpinBox* box, QToolButton* reset)
    {
        const int ticks = 10;
        label->setText(row.label);
        box->setRange(row.minimum, row.maximum);
        slider->setRange(int(row.minimum * hundredths), int(row.maximum * hundredths));
        // Divides the range into ten parts: 0 to 5 is 500 slider steps, with a tick every 50, or
        // 0.5 in the box.
        slider->setTickInterval(int((row.maximum - row.minimum) * hundredths / ticks));
        pair(slider, box, reset);
        bind(key, box);
    }
};

}  // namespace

// The number type of the row picks the overload, and with it whether the panel edits whole numbers
// or fractions.
QWidget* createValuePanel(const ValueRow<int>& row)
{
    return new DlgConvertIntValue(row);
}

QWidget* createValuePanel(const ValueRow<double>& row)
{
    return new DlgConvertDblValue(row);
}

QWidget* createValuesPanel(const ValueRow<double> (&rows)[3], const std::array<const char*, 3>& keys)
{
    return new DlgConvert3DblValues(rows, keys);
}
