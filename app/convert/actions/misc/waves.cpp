// Ripples pictures like water.
#include <QCoreApplication>

#include "app/convert/actions/processbase.h"
#include "app/panels/actions/valuepanels.h"
#include "libtvk/api/distort.h"

namespace {

class ProcessConvertWaves : public ProcessBase {
public:
    ProcessConvertWaves() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Waves")) {}

    QWidget* createPanel() const override
    {
        // The order of the rows matters: process and commandLine read them as value1, value2 and
        // value3. The limits bind only the panel, since process does not check values that come
        // from elsewhere.
        return createValuesPanel({{QCoreApplication::translate("Convert", "Length"), 1, 300},
                                  {QCoreApplication::translate("Convert", "Phase"), 0, 360},
                                  {QCoreApplication::translate("Convert", "Amount"), 0, 100}});
    }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        return !tvkWaves(bitmap, nullptr, nullptr, params["value1"].toDouble(), params["value2"].toDouble(),
                         params["value3"].toDouble());
    }

    // Writes the values in the order in which process passes them on, so 20, 0 and 5.5 give
    // "-waves 20 0 5.5". QByteArray::number ignores the locale, so the decimal sign is a point in
    // every language.
    QByteArray commandLine(const ParamList& params) const override
    {
        QByteArray text = "-waves";
        for (const char* const key : {"value1", "value2", "value3"})
            text += ' ' + QByteArray::number(params[key].toDouble());
        return text;
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createWaves()
{
    return std::make_unique<ProcessConvertWaves>();
}
