// Mixes a grey of red, green and blue, and may tint it.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createMonoMixerPanel();

namespace {

class ProcessConvertBlackWhite : public ProcessBase {
public:
    ProcessConvertBlackWhite() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Mono Mixer")) {}

    QWidget* createPanel() const override { return createMonoMixerPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Without "colorize" the tint is 0 whatever saturation is stored, so a value left over
        // from an earlier choice has no effect.
        const int tint = params["colorize"].toBool() ? params["saturation"].toInt() : 0;
        // The library answers 0 for success, which the negation turns into true. With no
        // destination given, the grey replaces the picture.
        return !tvkDesaturate2(bitmap, nullptr, nullptr, params["red"].toInt(), params["green"].toInt(),
                               params["blue"].toInt(), tint, params.color("color").data());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createMonoMixer()
{
    return std::make_unique<ProcessConvertBlackWhite>();
}
