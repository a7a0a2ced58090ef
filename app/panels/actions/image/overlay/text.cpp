/*
 * Gathers the settings of a text drawn on a picture: the template, its place, the font and the
 * optional border, fill, outline and shadow. The check boxes of these effects enable the controls
 * that belong to them. Most controls are bound one by one, but the font name, unit and size are
 * written together in bindFont(), since they depend on each other.
 */
#include "app/panels/actions/image/overlay/templatepanel.h"
#include "ui_text.h"

namespace {

class DlgConvertText : public TemplatePanel {
public:
    DlgConvertText()
    {
        Ui::DlgConvertTextClass ui;
        ui.setupUi(this);
        pair(ui.hsAngle, ui.sbAngle, nullptr);
        // The macro only marks the words for the translation tools, which can't see through the
        // loop variable; translate() looks them up at run time.
        for (const char* const side :
             {QT_TRANSLATE_NOOP("Convert", "Left"), QT_TRANSLATE_NOOP("Convert", "Center"),
              QT_TRANSLATE_NOOP("Convert", "Right")})
            ui.cbAlign->addItem(QCoreApplication::translate("Convert", side));
        enableWith(ui.cbBorder, {ui.cpBorderColor, ui.lBorderOpacity, ui.sbBorderOpacity, ui.lBorderSize,
                                 ui.sbBorderSize});
        enableWith(ui.cbFill, {ui.cpFillColor, ui.lFillOpacity, ui.sbFillOpacity});
        enableWith(ui.cbOutline, {ui.cpOutlineColor});
        enableWith(ui.cbShadow, {ui.lShadowColor, ui.cpShadowColor, ui.lShadowOffsetX, ui.sbShadowOffsetX,
                                 ui.lShadowOffsetY, ui.sbShadowOffsetY, ui.lShadowBlur, ui.sbShadowBlur});
        connect(ui.cbSizeUnit, QOverload<int>::of(&QComboBox::currentIndexChanged), ui.sbFontSize,
                [size = ui.sbFontSize](int unit) {
                    const bool isPoints = unit == 0;
                    // Points are whole numbers, while the other unit needs fractions. Reducing the
                    // decimals also rounds the value in the box.
                    size->setDecimals(isPoints ? 0 : 2);
                });

        bindText(ui.leString, ui.tbString);
        bindOptional("position", ui.cbPosition);
        bindOptional("marginX", ui.sbX);
        bindOptional("marginY", ui.sbY);
        bindOptional("angle", ui.sbAngle);
        bindFont(ui.cbFont, ui.sbFontSize, ui.cbSizeUnit);
        bindOptional("isBold", ui.tbBold);
        bindOptional("isItalic", ui.tbItalic);
        bindOptional("isUnderline", ui.tbUnderline);
        bindOptional("isStrike", ui.tbStrike);
        bindOptional("align", ui.cbAlign);
        bind([unit = ui.cbSizeUnit](ParamList& params) { params["fontUnit"] = unit->currentIndex(); },
             [](const ParamList&) {});  // set by bindFont
        bindOptional("antiAlias", ui.cbAlias);
        bindOptional("textColor", ui.cpTextColor);
        bindOptional("textOpacity", ui.sbTextOpacity);
        bindOptional("fillWidth", ui.cbFillWidth);
        bindOptional("useBorder", ui.cbBorder);
        bindOptional("borderColor", ui.cpBorderColor);
        bindOptional("borderOpacity", ui.sbBorderOpacity);
        bindOptional("borderSize", ui.sbBorderSize);
        bindOptional("useFill", ui.cbFill);
        bindOptional("fillColor", ui.cpFillColor);
        bindOptional("fillOpacity", ui.sbFillOpacity);
        bindOptional("useOutline", ui.cbOutline);
        bindOptional("outlineColor", ui.cpOutlineColor);
        bindOptional("outlineSize", ui.sbOutlineSize);
        bindOptional("useShadow", ui.cbShadow);
        bindOptional("shadowColor", ui.cpShadowColor);
        bindOptional("shadowOffsetY", ui.sbShadowOffsetY);
        bindOptional("shadowOffsetX", ui.sbShadowOffsetX);
        bindOptional("shadowBlur", ui.sbShadowBlur);
    }

private:
    static void enableWith(const QCheckBox* check, const std::vector<QWidget*>& widgets)
    {
        for (QWidget* const widget : widgets) {
            // toggled is emitted only on a change, so the initial state has to be set by hand.
            widget->setEnabled(check->isChecked());
            connect(check, &QCheckBox::toggled, widget, &QWidget::setEnabled);
        }
    }

    // The box shows the font that is there in place of a missing or general one like "Monospace". Unless
    // another is chosen, the name remains. The unit is set before the size, because it determines the number
    // of decimals.
    void bindFont(QFontComboBox* family, QDoubleSpinBox* size, QComboBox* unit)
    {
        const auto read = [=](ParamList& params) {
            const QString shown = family->currentFont().family();
            // If "Monospace" was loaded and the box shows "Courier New" for it, "Monospace" is
            // stored again until the user picks another family.
            params["fontName"] = shown == m_fontInPlace ? m_fontName : shown;
            params["fontSize"] = size->value();
        };
        const auto write = [=](const ParamList& params) {
            // Cleared first, so that the name from earlier parameters isn't kept when the key is
            // missing.
            m_fontName.clear();
            params.get("fontName", m_fontName);
            family->setCurrentFont(QFont(m_fontName));
            // Without a given name there is nothing to preserve. The empty value then makes read
            // store the family shown instead of an empty name.
            m_fontInPlace = m_fontName.isEmpty() ? QString() : family->currentFont().family();
            // The boolean true becomes index 1, and any other value goes to select() unchanged.
            // With the unit at 1, a size of 2.75 fits the two decimals; set while the box had
            // none, it would be rounded to 3.
            if (const QVariant* const given = params.find("fontUnit"))
                select(unit, given->toString() == "true" ? 1 : *given);  // a boolean in older scripts
            if (const QVariant* const given = params.find("fontSize"))
                size->setValue(given->toDouble());
        };
        bind(read, write);
        report({family, size, unit});
    }

    // The family name as it was given, and the one the box showed for it right after loading.
    QString m_fontName, m_fontInPlace;
};

}  // namespace

QWidget* createTextPanel()
{
    return new DlgConvertText;
}
