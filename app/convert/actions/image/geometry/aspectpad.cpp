// Pads a picture on two sides to a given aspect ratio.
#include <algorithm>
#include <climits>

#include "app/convert/actions/processbase.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/frame/rows.h"

QWidget* createAspectPadPanel();

namespace {

bool hasColour(const TVK_BITMAP& bitmap, const std::array<uint8_t, 4>& colour)
{
    const bool isGrey = colour[0] == colour[1] && colour[1] == colour[2];
    if (bitmap.Type == tvkTypeBit)
        return isGrey && (colour[0] == 0 || colour[0] == 255);
    return bitmap.Type & tvkTrueColourTypes || (isGrey && tvkIsPlainGrey(bitmap));
}

class ProcessConvertAspectPad : public ProcessBase {
public:
    ProcessConvertAspectPad() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Aspect Pad")) {}

    QWidget* createPanel() const override { return createAspectPadPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const double given = params["ratio"].toDouble(), rounding = 1e-6;
        if (!(given > 0))
            return false;
        const bool isLandscape = params["mode"].toInt() == 0;
        const double ratio = isLandscape ? given : 1 / given;
        const double width = std::max<double>(bitmap->Width, bitmap->Height * ratio + rounding);
        const double height = std::max<double>(bitmap->Height, bitmap->Width / ratio + rounding);
        if (width > INT_MAX || height > INT_MAX)
            return false;
        if (int(width) == bitmap->Width && int(height) == bitmap->Height)
            return true;
        const auto colour = params.color("color");
        const int centre = 4;
        return (hasColour(*bitmap, colour) || !tvkMakeTrueColour(bitmap)) &&
               !tvkCanvasResize(bitmap, nullptr, int(width), int(height), colour.data(), centre);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createAspectPad()
{
    return std::make_unique<ProcessConvertAspectPad>();
}
