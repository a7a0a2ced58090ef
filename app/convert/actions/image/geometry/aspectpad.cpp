// Pads a picture on two sides to a given aspect ratio.
#include <algorithm>
#include <climits>

#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"

QWidget* createAspectPadPanel();

namespace {

class ProcessConvertAspectPad : public ProcessBase {
public:
    ProcessConvertAspectPad() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Aspect Pad")) {}

    QWidget* createPanel() const override { return createAspectPadPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The small addition keeps a product that should be whole, but comes out just below it,
        // from losing a pixel when cut to int.
        const double given = params["ratio"].toDouble(), rounding = 1e-6;
        // Written as a negation so that NaN is refused along with zero and negative ratios.
        if (!(given > 0))
            return false;
        const bool isLandscape = params["mode"].toInt() == 0;
        const double ratio = isLandscape ? given : 1 / given;
        // Only the side that is too short grows. A picture of 1000 x 1000 with ratio 1.5 becomes
        // 1500 x 1000, and in the other mode, with 1 / 1.5, it becomes 1000 x 1500.
        const double width = std::max<double>(bitmap->Width, bitmap->Height * ratio + rounding);
        const double height = std::max<double>(bitmap->Height, bitmap->Width / ratio + rounding);
        // Must precede the casts below, as converting a double beyond the range of int is
        // undefined.
        if (width > INT_MAX || height > INT_MAX)
            return false;
        if (int(width) == bitmap->Width && int(height) == bitmap->Height)
            return true;
        const auto colour = colourIn(*bitmap, params.color("color"));
        const int centre = 4;
        // Room for the colour is made before the resize that fills the new area with it.
        return !tvkMakeRoomForColour(bitmap, colour.data()) &&
               !tvkCanvasResize(bitmap, nullptr, int(width), int(height), colour.data(), centre);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createAspectPad()
{
    return std::make_unique<ProcessConvertAspectPad>();
}
