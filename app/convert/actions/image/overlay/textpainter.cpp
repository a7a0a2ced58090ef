/*
 * Lays out the text once, as a box in the coordinates of the unturned picture, and paints up to
 * three layers from it: the box, the shadow and the letters. The constructor fixes the box and the
 * rotation around its centre; the layers then draw as if nothing were turned, and paintTurned()
 * applies the rotation. The shadow is drawn and blurred in an image of its own before it is laid
 * on the picture. A layer that fails returns false, which stops the ones after it.
 */
#include "app/convert/actions/image/overlay/textpainter.h"

#include <QFontMetrics>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <vector>

#include "app/convert/actions/image/position.h"
#include "app/convert/actions/overlay.h"

namespace {

const int padding = 4;  // how much larger the box is than its text

// One pass of the exponential blur: each of `count` steps of `width` bytes is blended with the one before.
void smear(uchar* bytes, ptrdiff_t step, int count, int width, int sixteenths, int* sums)
{
    // The sums count in sixteenths of a byte value, so that small differences are not lost. With a
    // share of 2, a step from 0 to 4 adds 2 * 64 / 16 = 8 to the sum, while whole bytes would give
    // 2 * 4 / 16 = 0 and never move.
    for (int i = 0; i < width; ++i)
        sums[i] = 16 * bytes[i];
    while (--count > 0) {
        // The step may be negative, which lets the same loop run upwards and to the left.
        bytes += step;
        for (int i = 0; i < width; ++i) {
            // With a share of 8, a sum of 0 meeting a byte of 200 becomes 8 * 3200 / 16 = 1600,
            // which is stored as 100. The sum stays between its old value and the new byte, so the
            // result fits in a byte.
            sums[i] += sixteenths * (16 * bytes[i] - sums[i]) / 16;
            bytes[i] = uchar(sums[i] / 16);
        }
    }
}

// An exponential blur of a premultiplied image: down, to the right, up, and to the left.
void blurImage(QImage& image, int radius)
{
    // The share of each new pixel, by radius: the smaller it is, the further the blur reaches. 16
    // at radius 0 leaves the image as it is, and radii above 18 use the last entry.
    static const int byRadius[] = {16, 14, 10, 8, 6, 5, 5, 4, 3, 3, 3, 3, 2, 2, 2, 2, 2, 2, 1};
    const int sixteenths = byRadius[std::min<size_t>(size_t(radius), std::size(byRadius) - 1)];
    const int width = image.width(), height = image.height(), pixel = 4;
    // One sum for each byte of a row, because the vertical passes take a whole row as one step.
    // The horizontal ones use only the first four.
    std::vector<int> sums(size_t(width) * pixel);
    // Each pass drags the image in its own direction, so every direction needs its opposite to
    // keep the shadow centred.
    for (const int way : {1, -1}) {
        smear(image.scanLine(way > 0 ? 0 : height - 1), way * image.bytesPerLine(), height, width * pixel,
              sixteenths, sums.data());
        for (int y = 0; y < height; ++y)
            smear(image.scanLine(y) + (way > 0 ? 0 : (width - 1) * pixel), way * pixel, width, pixel,
                  sixteenths, sums.data());
    }
}

QRect grown(const QRect& rect, int by)
{
    return rect.adjusted(-by, -by, by, by);
}

class TextPainter {
public:
    TextPainter(const QString& text, const TextSettings& settings, const QRect& picture)
        : m_text(text), m_settings(settings), m_picture(picture)
    {
        // Only the size is used, so the empty rectangle and its alignment do not matter. The
        // padding is shared by both sides, 2 pixels each.
        const QSize size = QFontMetrics(settings.font).boundingRect(QRect(), Qt::AlignCenter, text).size() +
                           QSize(padding, padding);
        const QPoint cell = positionCell(settings.position);
        m_box = {QPoint(start(cell.x(), picture.width(), size.width()),
                        start(cell.y(), picture.height(), size.height())) +
                     settings.margin,
                 size};
        if (settings.angle > 0) {
            const QPoint centre = m_box.topLeft() + QPoint(size.width() / 2, size.height() / 2);
            // Qt applies the last call first: the centre moves to the origin, the box turns, and
            // the centre moves back. In another order the text would swing away from its place.
            m_turn.translate(centre.x(), centre.y())
                .rotate(settings.angle)
                .translate(-centre.x(), -centre.y());
        }
    }

    bool paint(TVK_BITMAP* picture) const
    {
        return paintBox(picture) && paintShadow(picture) && paintLetters(picture);
    }

private:
    // Differs from borderSize, which can be above 0 while the border is off.
    int borderWidth() const { return m_settings.borderColor.isValid() ? m_settings.borderSize : 0; }

    // Of the box along one side. It keeps away from the picture's edge by its border.
    int start(int cell, int room, int length) const
    {
        // In a picture 800 wide, a box of 200 with a border of 10 starts at 10, 295 or 589.
        const int border = borderWidth();
        return cell == 0 ? border : cell == 1 ? (room - length) / 2 - border / 2 : room - length - 1 - border;
    }

    // Slanted and tall letters reach out of their box.
    QRect inkRect() const
    {
        // With a font of 40 pixels and an outline of 3, this adds 20 + 3 + 1 = 24 pixels on each
        // side. It bounds what the layers may touch, so a smaller margin could cut letters off.
        return grown(m_box, m_settings.font.pixelSize() / 2 + int(m_settings.outlineSize) + 1);
    }

    bool paintTurned(TVK_BITMAP* picture, const QRect& bounds,
                     const std::function<void(QPainter&)>& paint) const
    {
        // The bounds are given unturned. The extra pixel leaves room for smoothed edges.
        return paintOver(picture, grown(m_turn.mapRect(bounds), 1), [&](QPainter& painter, const QRect&) {
            painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing |
                                   QPainter::SmoothPixmapTransform);
            // Combined with the transformation that the painter already has, not put in its place.
            painter.setTransform(m_turn, true);
            paint(painter);
        });
    }

    void drawText(QPainter& painter, const QColor& colour, bool isSmooth) const
    {
        QFont font = m_settings.font;
        // The font has its own anti-aliasing setting beside the painter's hints, so both are
        // switched.
        if (!isSmooth)
            font.setStyleStrategy(QFont::NoAntialias);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing, isSmooth);
        painter.setFont(font);
        painter.setPen(colour);
        painter.drawText(m_box, int(m_settings.alignment) | Qt::TextDontClip, m_text);
    }

    bool paintBox(TVK_BITMAP* picture) const
    {
        const int border = borderWidth();
        if (!m_settings.fillColor.isValid() && border == 0)
            return true;
        QRect box = m_box;
        if (m_settings.shadowColor.isValid())
            box.adjust(0, 0, qAbs(m_settings.shadowOffset.x()), qAbs(m_settings.shadowOffset.y()));
        if (m_settings.fillsWidth) {
            box.setLeft(border);
            // right() is the last column inside: with a width of 800 and a border of 10 the box
            // runs from 10 to 789. The margin then only counts vertically.
            box.setRight(m_picture.right() - border);
        }
        // The pen's edges lie between pixels, also when its width is odd.
        const double by = border > 0 ? border / 2. : (m_settings.borderSize + 1) / 2;
        return paintTurned(picture, grown(box, m_settings.borderSize + 1), [&](QPainter& painter) {
            painter.setBrush(m_settings.fillColor.isValid() ? QBrush(m_settings.fillColor) : QBrush());
            painter.setPen(
                border > 0 ? QPen(m_settings.borderColor, border, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin)
                           : QPen(Qt::NoPen));
            // A border of 5 has its middle 2.5 pixels outside the box, so the line covers the 5
            // pixels around it and none of the box. Without a border, a size of 5 widens the fill
            // by (5 + 1) / 2 = 3.
            painter.drawRect(QRectF(box).adjusted(-by, -by, by, by));
        });
    }

    bool paintShadow(TVK_BITMAP* picture) const
    {
        if (!m_settings.shadowColor.isValid())
            return true;
        // Room for the blur to fade out on each side.
        const int spread = 2 * m_settings.shadowBlur;
        // The picture's area turned back into the coordinates of the text. Cutting the shadow to
        // it keeps the image small when a text is much larger than the picture; the margin keeps
        // letters outside whose blur reaches in.
        const QRect seen = grown(m_turn.inverted().mapRect(m_picture), 2 * spread + 1);
        const QRect area = grown(inkRect(), spread).translated(m_settings.shadowOffset) & seen;
        // A shadow that lies wholly outside is no failure.
        if (area.isEmpty())
            return true;
        QImage shadow(area.size(), QImage::Format_ARGB32_Premultiplied);
        if (shadow.isNull())
            return false;
        // A new QImage has undefined pixels.
        shadow.fill(Qt::transparent);
        QPainter shadowPainter(&shadow);
        // For a box at 100, an offset of 5 and an area from 60, the text is drawn at 45 in the
        // image, which ends up at 105 in the picture.
        shadowPainter.translate(m_settings.shadowOffset - area.topLeft());
        drawText(shadowPainter, m_settings.shadowColor, true);
        // The painter must be finished before blurImage() changes the pixels directly.
        shadowPainter.end();
        if (m_settings.shadowBlur > 0)
            blurImage(shadow, m_settings.shadowBlur);
        return paintTurned(picture, area,
                           [&](QPainter& painter) { painter.drawImage(area.topLeft(), shadow); });
    }

    // The glyph outlines, at the positions that drawText uses.
    QPainterPath letterShapes() const
    {
        const QFontMetricsF metrics(m_settings.font);
        const bool isCentred = m_settings.alignment & Qt::AlignHCenter;
        // The part of the free width that goes before a line. In a box of 104, a line of 60 leaves
        // 44: it starts at 0, 22 or 44.
        const double shareBefore = isCentred ? 0.5 : m_settings.alignment & Qt::AlignRight ? 1 : 0;
        // addText() wants the baseline, not the top. Only centred text is also centred vertically,
        // and so starts half the padding lower.
        double baseline = m_box.top() + (isCentred ? padding / 2 : 0) + metrics.ascent();
        QPainterPath shapes;
        // With the default rule, parts of glyphs that overlap would become holes.
        shapes.setFillRule(Qt::WindingFill);
        // addText() does not break lines.
        for (const QString& line : m_text.split('\n')) {
            const double room = m_box.width() - metrics.horizontalAdvance(line);
            shapes.addText(m_box.left() + shareBefore * room, baseline, m_settings.font, line);
            baseline += std::ceil(metrics.lineSpacing());
        }
        return shapes;
    }

    bool paintLetters(TVK_BITMAP* picture) const
    {
        if (!m_settings.outlineColor.isValid() || m_settings.outlineSize <= 0)
            return paintTurned(picture, inkRect(), [&](QPainter& painter) {
                drawText(painter, m_settings.textColor, m_settings.isSmooth);
            });
        const QPainterPath shapes = letterShapes();
        return paintTurned(picture, inkRect(), [&](QPainter& painter) {
            // The pen is centred on the contour: of an outline of 4, 2 pixels lie outside the
            // letter and 2 inside.
            painter.strokePath(shapes, QPen(m_settings.outlineColor, m_settings.outlineSize));
            // The inner half of the line must not show through letters that are not opaque.
            painter.setCompositionMode(QPainter::CompositionMode_Source);
            painter.fillPath(shapes, m_settings.textColor);
        });
    }

    // Only references are kept. They hold because the painter lives no longer than the call of
    // paintText().
    const QString& m_text;
    const TextSettings& m_settings;
    const QRect m_picture;
    QRect m_box;
    // Stays the identity unless the angle is above 0.
    QTransform m_turn;
};

}  // namespace

bool paintText(TVK_BITMAP* picture, const QString& text, const TextSettings& settings)
{
    return TextPainter(text, settings, rectOf(*picture)).paint(picture);
}
