// The filters that only call an operation.
#include "app/convert/actions/genericactions.h"
#include "libtvk/api/filter.h"

// The signature of the operation picks the overload of add: one that takes a value needs a range,
// as Blur does with 0 to 100, and one without a value takes none. Actions are appended in the
// order of the rows.
void addFilterRows(ActionRegistry& actions)
{
    ActionRows rows(actions, ProcessBase::Filter);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Blur"), "-blur", tvkBlur, {0, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Emboss"), "-emboss", tvkEmboss);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Emboss more"), "-embossmore", tvkEmbossMore);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Enhance detail"), "-edetail", tvkEnhanceDetail);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Enhance edges"), "-eedge", tvkEdge, {0, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Enhance focus"), "-efocus", tvkEnhanceFocus);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Focus restoration"), "-frestore", tvkFocusRestoration);
    // The token is exported as it stands, so it may hold an option together with its fixed
    // argument.
    rows.add(QT_TRANSLATE_NOOP("Convert", "Reduce noise"), "-noise reduce", tvkReduceNoise);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Sharpen"), "-sharpen", tvkSharpen, {0, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Soften"), "-soften", tvkSoften, {0, 100});
}
