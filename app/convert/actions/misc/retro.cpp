// Gives pictures the look of an old film.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/look.h"

QWidget* createRetroPanel();

namespace {

class ProcessConvertRetro : public ProcessBase {
public:
    ProcessConvertRetro() : ProcessBase({Misc, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Retro")) {}

    QWidget* createPanel() const override { return createRetroPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // A nonzero code is a failure, and the vignette is then skipped.
        if (tvkEffect(bitmap, params["effect"].toInt()))
            return false;
        const double power = params["power"].toDouble();
        const unsigned char black[3] = {};
        // A power of up to 0.01 counts as no vignette, which is a success with only the effect
        // applied. Above that the power is scaled: 0.5 is passed on as 2.
        return power <= 0.01 || !tvkAddVignette(bitmap, nullptr, 4 * power, 1.4, 0, 0, black);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createRetro()
{
    return std::make_unique<ProcessConvertRetro>();
}
