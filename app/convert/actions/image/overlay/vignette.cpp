// Fades the corners of pictures to a colour.
#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/look.h"
#include "libtvk/api/pixeltype.h"

// Makes the picture true colour and lets the library fade its corners, with all amounts taken
// straight from the parameters.
QWidget* createVignettePanel();

namespace {

class ProcessConvertVignette : public ProcessBase {
public:
    ProcessConvertVignette() : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Vignetting"))
    {
    }

    QWidget* createPanel() const override { return createVignettePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The library calls return 0 on success. The conversion must come first, because
        // colourIn() expresses the colour for the picture as it then is; if it fails, the second
        // step is skipped.
        return !tvkMakeTrueColour(bitmap) &&
               !tvkAddVignette(bitmap, nullptr, params["power"].toDouble(), params["radius"].toDouble(),
                               params["xoffset"].toInt(), params["yoffset"].toInt(),
                               colourIn(*bitmap, params.color("color")).data());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createVignette()
{
    return std::make_unique<ProcessConvertVignette>();
}
