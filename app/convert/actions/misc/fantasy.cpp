// Gives pictures the look of posters, drawings and false-colour cameras.
#include "app/convert/actions/misc/fantasypresets.h"
#include "app/convert/actions/processbase.h"

QWidget* createFantasyPanel();

namespace {

class ProcessConvertFantasy : public ProcessBase {
public:
    ProcessConvertFantasy() : ProcessBase({Misc, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Fantasy")) {}

    QWidget* createPanel() const override { return createFantasyPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The result is already true for success, so it is not negated as a library status would
        // be. An effect number without a preset gives false and leaves the picture alone.
        return applyFantasyPreset(bitmap, nullptr, params["effect"].toInt());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createFantasy()
{
    return std::make_unique<ProcessConvertFantasy>();
}
