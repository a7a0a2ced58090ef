// Puts up to three frames around a picture, with round corners and a shadow if asked.
#include <QPainterPath>
#include <algorithm>
#include <vector>

#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/bitmap/ownedbitmap.h"

QWidget* createBorderPanel();

namespace {

const int mostPixels = 9999;

// A rounded rectangle, used for the frames, the shadow and the opening alike.
struct Shape {
    QRect rect;
    int radius;  // of its corners
    QColor colour;

    // The colour is a parameter because the shadow's mask and the opening are painted for their
    // coverage alone, whatever colour the shape holds.
    void fill(QPainter& painter, const QColor& with) const
    {
        QPainterPath path;
        path.addRoundedRect(rect, radius, radius);
        painter.fillPath(path, with);
    }
};

// In the coordinates of the result.
struct Border {
    QSize size;
    QColor background;
    int shadowBlur = 0;  // 0 for no shadow
    Shape shadow;
    std::vector<Shape> frames;  // from the outside in; each is covered by the next
    Shape opening;              // where the picture shows
};

// A missing value gives the lowest one, so a caller that passes -1 can tell a missing width from a
// width of 0.
int readPixels(const ParamList& params, const QByteArray& key, int lowest = 0)
{
    const QVariant* const value = params.find(key);
    return value ? std::clamp(value->toInt(), lowest, mostPixels) : lowest;
}

// Falls back when the key is missing and also when the stored colour is not valid.
QColor readColour(const ParamList& params, const QByteArray& key, const QColor& otherwise)
{
    QColor colour;
    return params.get(key, colour) && colour.isValid() ? colour : otherwise;
}

// Directions are numbered row by row in a 3 x 3 grid, from the top left.
QPoint shadowOffset(const ParamList& params)
{
    const int direction = readPixels(params, "shadow_direction", -1);
    if (direction < 0 || direction > 8)
        return {};
    // The column and the row of the grid become steps of -1, 0 or 1. Direction 5 with a depth of
    // 10 gives (10, 0), to the right; direction 4 is the middle and gives no offset.
    return QPoint(direction % 3 - 1, direction / 3 - 1) * readPixels(params, "shadow_depth");
}

// Works from the outside in: first the space around the frames, then each frame, and what remains
// is the opening. A picture of 100 x 80 with one frame of 10, a shadow radius of 5 and an offset
// of (3, 0) has a margin of 16. The frame then starts at (19, 16) and measures 120 x 100, the
// result is 158 x 132, and the opening starts at (29, 26).
Border layOut(const QSize& picture, const ParamList& params)
{
    Border border;
    border.background = readColour(params, "back_color", Qt::white);
    border.shadowBlur = 2 * readPixels(params, "shadow_radius");
    const int narrowestMargin = 16,
              margin = border.shadowBlur ? std::max(border.shadowBlur, narrowestMargin) : 0;
    // Without a blur there is no shadow, so a stored direction and depth must not enlarge the
    // result.
    const QPoint offset = border.shadowBlur ? shadowOffset(params) : QPoint();

    const int off = -1;
    const auto key = [](int frame, const char* end) { return "frame" + QByteArray::number(frame) + end; };
    // The widths are summed before the frames are placed, as the outermost rectangle depends on
    // all three. Missing ones add 0.
    int thickness = 0;
    for (const int frame : {1, 2, 3})
        thickness += readPixels(params, key(frame, "_width"));
    // The room for the offset is left on both sides, although the shadow falls to one. That keeps
    // the picture exactly in the middle, where process() puts it.
    QRect rect(QPoint(margin + qAbs(offset.x()), margin + qAbs(offset.y())),
               picture + 2 * QSize(thickness, thickness));
    border.size = rect.size() + 2 * QSize(rect.x(), rect.y());
    // The radius of 0 is replaced at the end, once the outermost shape is known.
    border.shadow = {rect.translated(offset), 0, readColour(params, "shadow_color", Qt::black)};

    for (const int frame : {1, 2, 3}) {
        // A frame with a width of 0 is kept, since its radius still rounds the opening or the
        // shadow; only a missing or negative width skips it.
        const int width = readPixels(params, key(frame, "_width"), off);
        if (width == off)
            continue;
        border.frames.push_back({rect, readPixels(params, key(frame, "_radius")),
                                 readColour(params, key(frame, "_color"), Qt::black)});
        // The next frame starts where this one ends. After the loop the rectangle has the size of
        // the picture again, because the same widths were added above.
        rect.adjust(width, width, -width, -width);
    }
    const bool isBare = border.frames.empty();
    // With no frames, the first frame's radius still rounds the picture itself. Otherwise the
    // opening follows the innermost frame and the shadow the outermost.
    border.opening = {rect, isBare ? readPixels(params, key(1, "_radius")) : border.frames.back().radius, {}};
    border.shadow.radius = isBare ? border.opening.radius : border.frames.front().radius;
    return border;
}

// Only the part that the tile shows is blurred.
void paintShadow(QPainter& painter, const QRect& tile, const Border& border)
{
    const int blur = border.shadowBlur;
    // The tile is widened by the blur, because parts of the shadow just outside it spread into it.
    // Without this, seams would show between tiles.
    const QRect area = tile.adjusted(-blur, -blur, blur, blur) & QRect(QPoint(), border.size);
    QImage mask(area.size(), QImage::Format_Alpha8);
    if (mask.isNull())
        throw std::bad_alloc();
    mask.fill(0);
    QPainter maskPainter(&mask);
    // The shapes are in the coordinates of the result, while the mask starts at the corner of the
    // area.
    maskPainter.translate(-area.topLeft());
    border.shadow.fill(maskPainter, Qt::black);
    // Painting has to be finished before the blur reads the mask's pixels.
    maskPainter.end();

    TVK_BITMAP sharp = viewOf(mask, tvkTypeGrey);
    OwnedBitmap soft;
    if (tvkStackBlur(&sharp, &soft, blur))
        throw std::bad_alloc();
    // This image uses the pixels of soft without copying them, so soft has to live until the
    // drawing is done.
    QImage shadow(soft.Data, soft.Width, soft.Height, soft.BytesPerLine, QImage::Format_Indexed8);
    const QColor& colour = border.shadow.colour;
    QVector<QRgb> shades(256);
    for (int i = 0; i < shades.size(); ++i)
        shades[i] = qRgba(colour.red(), colour.green(), colour.blue(), colour.alpha() * i / 255);
    shadow.setColorTable(shades);
    painter.drawImage(area.topLeft(), shadow);
}

class ProcessConvertBorder : public ProcessBase {
public:
    ProcessConvertBorder() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Border")) {}

    QWidget* createPanel() const override { return createBorderPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Has to run before the canvas grows, as it needs the size of the picture alone.
        const Border border = layOut(rectOf(*bitmap).size(), params);
        const QColor& back = border.background;
        const uint8_t ground[4] = {uint8_t(back.red()), uint8_t(back.green()), uint8_t(back.blue()), 0};
        const int centre = 4;
        // The picture is placed in the middle, which fits the equal margins from layOut() and
        // brings it exactly under the opening.
        if (bitmap->Type == tvkTypeBit || tvkMakeTrueColour(bitmap) ||
            tvkCanvasResize(bitmap, nullptr, border.size.width(), border.size.height(), ground, centre))
            return false;

        const QRect& inner = border.opening.rect;
        const int corner = border.opening.radius;
        // Takes a cross out of the area to paint, so that the bulk of the picture is never
        // touched. An opening of 100 x 80 with a radius of 10 loses 80 x 80 and 100 x 60, which
        // leaves four corners of 10 x 10 to paint.
        const QRegion painted = QRegion(rectOf(*bitmap)) - inner.adjusted(corner, 0, -corner, 0) -
                                inner.adjusted(0, corner, 0, -corner);
        const QVariant* const isSmooth = params.find("antialias");
        return paintOver(bitmap, painted, [&](QPainter& painter, const QRect& tile) {
            painter.fillRect(tile, back);
            if (border.shadowBlur)
                paintShadow(painter, tile, border);
            painter.setRenderHint(QPainter::Antialiasing, isSmooth && isSmooth->toBool());
            // The outermost frame comes first and each later one covers its middle, so what stays
            // visible of each is a ring.
            for (const Shape& frame : border.frames)
                frame.fill(painter, frame.colour);
            // Erases what was painted inside the opening, so the picture shows through there. Only
            // the opacity of the black counts, and smooth edges blend with the picture.
            painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
            border.opening.fill(painter, Qt::black);
        });
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createBorder()
{
    return std::make_unique<ProcessConvertBorder>();
}
