// Moves pictures inside their frame.
#include <algorithm>
#include <climits>

#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/pixeltype.h"

QWidget* createOffsetPanel();

namespace {

// Whether the colour is one of the opaque levels of a grey or one-bit picture.
bool hasGrey(const TVK_BITMAP& bitmap, const std::array<uint8_t, 4>& colour)
{
    // A picture of 16 greys has 15 steps, so level 17 exists (17 * 15 = 255) but 18 does not (270
    // % 255 = 15). With one bit only 0 and 255 pass.
    const int steps = bitmap.Type == tvkTypeBit ? 1 : bitmap.ColorUsed - 1;
    return colour[0] == colour[1] && colour[1] == colour[2] && colour[0] * steps % 255 == 0 &&
           bitmap.TransparentIndex < 0;
}

class ProcessConvertOffset : public ProcessBase {
public:
    ProcessConvertOffset() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Offset")) {}

    QWidget* createPanel() const override { return createOffsetPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const int method = params["method"].toInt();
        std::array<uint8_t, 4> colour = colourIn(*bitmap, params.color("color"));
        // The uncovered area is filled opaquely, whatever alpha was chosen.
        colour[3] = 255;
        const bool fills = method != tvkOffsetRepeatEdges && method != tvkOffsetWrap;
        // Palette pictures are always converted. Grey and one-bit ones keep their type unless a
        // fill needs a colour they lack; repeating edges and wrapping only reuse existing pixels.
        const bool needsColours = bitmap->Type == tvkTypePalette || (fills && !hasGrey(*bitmap, colour));
        if (needsColours && tvkMakeTrueColour(bitmap))
            return false;
        // Negating INT_MIN would overflow, so the lowest value is raised by one first. A `vert` of
        // 10 reaches the library as -10.
        const int up = std::max(params["vert"].toInt(), -INT_MAX);
        return !tvkOffset(bitmap, nullptr, params["horz"].toInt(), -up, colour.data(), method);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createOffset()
{
    return std::make_unique<ProcessConvertOffset>();
}
