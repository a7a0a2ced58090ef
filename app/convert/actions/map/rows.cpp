// The changes of tones and colours that only call an operation.
#include "app/convert/actions/genericactions.h"
#include "libtvk/api/tone.h"

namespace {

// The percents are cut off at both ends together.
short balanceWhite(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int percent)
{
    // Half of the percentage goes to each end, as a fraction: 10 gives 0.05 and 100 gives 0.5. The
    // divisor is a double because whole-number division would turn every percentage from 0 to 100
    // into 0.
    return tvkWhiteBalance(from, to, rect, percent / 200.0);
}

// Gives the base class a name, a token and the operation; the power reaches apply() as a double.
class ProcessConvertGammasat : public ProcessConvertDblValue {
public:
    ProcessConvertGammasat()
        : ProcessConvertDblValue(Map, QT_TRANSLATE_NOOP("Convert", "Gammasat"), "-gammasat", {})
    {
    }

private:
    short apply(TVK_BITMAP* bitmap, double power) const override
    {
        return tvkGammasat(bitmap, nullptr, nullptr, power);
    }
};

}  // namespace

void addMapRows(ActionRegistry& actions)
{
    // A row takes a label, a command-line token and a function, then the limits of its value if it
    // has one and an icon if there is one. The labels are only marked for translation here.
    ActionRows rows(actions, ProcessBase::Map);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Automatic contrast"), "-autocontrast", tvkAutoContrast,
             "cmd_autoContrast.svg");
    rows.add(QT_TRANSLATE_NOOP("Convert", "Automatic levels"), "-autolevels", tvkAutoLevels,
             "cmd_autoLevels.svg");
    rows.add(QT_TRANSLATE_NOOP("Convert", "Conbright"), "-conbright", tvkContraBrightness, {0, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Desaturate"), "-desaturate", tvkDesaturate);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Equalize"), "-equalize", tvkEqualize);
    // The one range that goes below zero, so that the value can change the picture in both
    // directions.
    rows.add(QT_TRANSLATE_NOOP("Convert", "Exposure"), "-exposure", tvkExposure, {-100, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Logarithmic lut"), "-log", tvkLog);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Negative"), "-negate", tvkNegate, "cmd_negative.svg");
    rows.add(QT_TRANSLATE_NOOP("Convert", "Normalize"), "-normalize", tvkNormalize);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Sepia"), "-sepia", tvkSepia, {0, 100}, "cmd_Sepia.svg");
    rows.add(QT_TRANSLATE_NOOP("Convert", "Solarize"), "-solarize", tvkSolarize, {0, 255});
    // Goes through balanceWhite() because the library wants a fraction for one end, while the
    // row's value is a percentage for both.
    rows.add(QT_TRANSLATE_NOOP("Convert", "White Balance"), "-white", balanceWhite, {0, 100});
    actions.push_back(std::make_unique<ProcessConvertGammasat>());
}
