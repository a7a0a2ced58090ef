/*
 * Edits the colour depth of a picture and the options that depend on it: dithering, number of
 * colours, alpha and background. The checked radio button drives the rest. onDither() rebuilds the
 * dithering list and enables the fields that fit the depth, while countBox() picks the combo box
 * that holds the number of colours. The depth has to be set before writeChoices() runs, because
 * both of these look at the checked button.
 */
#include "app/panels/actions/boundpanel.h"
#include "libtvk/api/pixeltype.h"
#include "ui_colourdepth.h"

namespace {

class DlgConvertColors : public BoundPanel {
public:
    DlgConvertColors()
    {
        m_ui.setupUi(this);
        const std::vector<QAbstractButton*> depths = {m_ui.rbBinary, m_ui.rbColors, m_ui.rbGrey, m_ui.rb24B,
                                                      m_ui.rb32B};
        for (const QAbstractButton* const depth : depths)
            connect(depth, &QAbstractButton::toggled, this, &DlgConvertColors::onDither);
        // The signals report just changes, so the state the form starts with needs a call of its
        // own.
        onDither();

        // An index out of range selects rb24B; without the third argument it would be the last
        // button, rb32B.
        bind("method", depths, m_ui.rb24B);
        bind([this](ParamList& params) { readChoices(params); },
             [this](const ParamList& params) { writeChoices(params); });
        report({m_ui.cbDither, m_ui.cbColors, m_ui.cbGrey});
        bind("alpha", m_ui.sbAlpha);
        bind("replace_alpha", m_ui.cbReplace);
        // A plain bind() would make a missing colour empty, but here it becomes white.
        bind([this](ParamList& params) { params["back_color"] = m_ui.cpBackColor->currentColor(); },
             [this](const ParamList& params) {
                 const QColor colour = params["back_color"].value<QColor>();
                 m_ui.cpBackColor->setCurrentColor(colour.isValid() ? colour : Qt::white);
             });
        report({m_ui.cpBackColor});
    }

private:
    // Each depth has its own kinds of dithering.
    void onDither()
    {
        const bool isBinary = m_ui.rbBinary->isChecked(), isGrey = m_ui.rbGrey->isChecked();
        const bool dithers = isBinary || countBox();
        QComboBox* const list = m_ui.cbDither;
        // Refilling the list changes its index several times. Without the blocker, these steps
        // would be reported as changes by the user.
        const QSignalBlocker blocker(list);
        list->clear();
        if (dithers) {
            list->addItem(QCoreApplication::translate("Convert", "None"), int(tvkDitherNone));
            list->addItem(isBinary ? QCoreApplication::translate("Convert", "Pattern") : "Bayer",
                          int(tvkDitherOrdered));
            if (!isGrey)
                list->addItem("Floyd-Steinberg", int(tvkDitherDiffusion));
            // The last entry so far is the default: Floyd-Steinberg, or Bayer for grey. The
            // halftones are added later, so they never become the default.
            list->setCurrentIndex(list->count() - 1);
        }
        if (isBinary) {
            list->addItem("HalfTone 45", int(tvkDitherHalftone45));
            list->addItem("HalfTone 90", int(tvkDitherHalftone90));
        }
        list->setEnabled(dithers);
        m_ui.lDither->setEnabled(dithers);
        m_ui.cbGrey->setEnabled(isGrey);
        m_ui.cbColors->setEnabled(m_ui.rbColors->isChecked());
        m_ui.lAlpha->setEnabled(m_ui.rb32B->isChecked());
        m_ui.sbAlpha->setEnabled(m_ui.rb32B->isChecked());
    }

    // The combo box with the number of colours; null if the chosen depth has none.
    QComboBox* countBox() const
    {
        return m_ui.rbGrey->isChecked() ? m_ui.cbGrey : m_ui.rbColors->isChecked() ? m_ui.cbColors : nullptr;
    }

    void readChoices(ParamList& params) const
    {
        // -1 stands for "not applicable": with rb24B or rb32B the list is empty and there is no
        // count box.
        params["dither"] = m_ui.cbDither->count() ? m_ui.cbDither->currentData().toInt() : -1;
        params["ncompo"] = countBox() ? countBox()->currentText().toInt() : -1;
    }

    void writeChoices(const ParamList& params)
    {
        // If the right depth was already checked, no toggled signal has come. Rebuilding the list
        // here brings back its default, which stays if "dither" isn't in the list.
        onDither();
        if (const int entry = m_ui.cbDither->findData(params["dither"].toInt()); entry >= 0)
            m_ui.cbDither->setCurrentIndex(entry);
        if (QComboBox* const box = countBox())
            box->setCurrentText(QString::number(params["ncompo"].toInt()));
    }

    Ui::DlgConvertColorsClass m_ui;
};

}  // namespace

QWidget* createColourDepthPanel()
{
    return new DlgConvertColors;
}
