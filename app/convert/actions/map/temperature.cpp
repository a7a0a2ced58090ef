// Makes colours warmer or cooler.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createTemperaturePanel();

namespace {

class ProcessConvertTemperature : public ProcessBase {
public:
    ProcessConvertTemperature() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Temperature")) {}

    QWidget* createPanel() const override { return createTemperaturePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The value keeps its sign on the way to the library. No destination is given, so the
        // result replaces the picture, and the status 0 for success becomes true.
        return !tvkTemperature(bitmap, nullptr, nullptr, params["value"].toInt());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createTemperature()
{
    return std::make_unique<ProcessConvertTemperature>();
}
