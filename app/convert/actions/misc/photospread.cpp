// Cuts pictures into small prints and scatters them.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/border.h"

QWidget* createPhotoSpreadPanel();

namespace {

class ProcessConvertPhotoSpread : public ProcessBase {
public:
    ProcessConvertPhotoSpread() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Photo Spread")) {}

    QWidget* createPanel() const override { return createPhotoSpreadPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        // The angle is limited before the cast, so that a huge number never reaches the int
        // conversion: 400 becomes 360, -5 becomes 0 and 12.7 becomes 12.
        const int count = params["count"].toInt(),
                  angle = int(qBound(0.0, params["angle"].toDouble(), 360.0));
        // Unlike the angle, a count below 2 is not corrected but reported as a failure.
        return count >= 2 ? !tvkPhotoSpread(bitmap, nullptr, count, angle) : context.failBelowRange();
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createPhotoSpread()
{
    return std::make_unique<ProcessConvertPhotoSpread>();
}
