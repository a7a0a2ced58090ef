// Paints a band along the edges of a picture, and a line where the band ends.
#include <algorithm>

#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"

QWidget* createInnerFramePanel();

namespace {

const int mostPixels = 99999;

// What lies between two distances from the picture's edge.
bool paintRing(TVK_BITMAP* bitmap, int outer, int inner, const std::array<uint8_t, 4>& colour)
{
    // A negative distance enlarges the rectangle beyond the picture, and paintOver cuts off the
    // excess. A distance of more than half the picture gives an empty region, so the ring then
    // fills everything inside `outer`.
    const auto inside = [&](int by) { return QRegion(rectOf(*bitmap).adjusted(by, by, -by, -by)); };
    return paintOver(bitmap, inside(outer) - inside(inner), [&](QPainter& painter, const QRect& tile) {
        painter.fillRect(tile, QColor(colour[0], colour[1], colour[2], colour[3]));
    });
}

class ProcessConvertInnerFrame : public ProcessBase {
public:
    ProcessConvertInnerFrame()
        : ProcessBase({Misc, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Inner Frame"))
    {
    }

    QWidget* createPanel() const override { return createInnerFramePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const int offset = std::clamp(params["offset"].toInt(), 0, mostPixels);
        // Centres the line on the band's inner edge: offset 20 and width 5 give 20 - 2 = 18, so
        // the line covers distances 18 to 23. With offset 0 it starts at -2 and only 3 pixels
        // show.
        const int width = std::clamp(params["width"].toInt(), 1, mostPixels), lineStart = offset - width / 2;
        // One-bit pictures are refused before anything is painted. The band comes first because
        // the line overlaps its last pixels and must stay on top.
        return bitmap->Type != tvkTypeBit && paintRing(bitmap, 0, offset, params.color("fill_color")) &&
               paintRing(bitmap, lineStart, lineStart + width, params.color("color"));
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createInnerFrame()
{
    return std::make_unique<ProcessConvertInnerFrame>();
}
