// Changes the saturation of six ranges of hue.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createSaturationPanel();

namespace {

class ProcessConvertDesaturate : public ProcessBase {
public:
    ProcessConvertDesaturate() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Saturation")) {}

    QWidget* createPanel() const override { return createSaturationPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The zeros stand for no change in the first two adjustments, which leaves the third,
        // byHue, as the only one with an effect.
        const int unchanged[6] = {};
        // The places carry the meaning, as no names reach the library: the hues follow the colour
        // circle in steps of 60 degrees from red, so byHue[3] is cyan. Another order would change
        // the wrong colours.
        const int byHue[6] = {params["red"].toInt(),  params["yellow"].toInt(), params["green"].toInt(),
                              params["cyan"].toInt(), params["blue"].toInt(),   params["magenta"].toInt()};
        return !tvkAdjustHLS2(bitmap, nullptr, nullptr, unchanged, unchanged, byHue);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createSaturation()
{
    return std::make_unique<ProcessConvertDesaturate>();
}
