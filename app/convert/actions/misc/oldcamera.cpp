// Makes aged instant prints of pictures.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/border.h"
#include "libtvk/api/pixeltype.h"

QWidget* createOldCameraPanel();

namespace {

class ProcessConvertOldCamera : public ProcessBase {
public:
    // Misc alone implies ContentMoves, so a clipping path of the source counts as no longer
    // fitting afterwards.
    ProcessConvertOldCamera() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Old camera")) {}

    QWidget* createPanel() const override { return createOldCameraPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The conversion must come first, and its failure skips the effect. Both calls return zero
        // for success, hence the negations.
        return !tvkMakeTrueColour(bitmap) &&
               !tvkPolaroid(bitmap, nullptr, params["sepia"].toBool(), params["shadow"].toBool(),
                            params["power"].toDouble());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createOldCamera()
{
    return std::make_unique<ProcessConvertOldCamera>();
}
