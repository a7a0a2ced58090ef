/*
 * Draws a selection and finds the part of it under the mouse. rect is kept upright and the turn is
 * held apart in rotation: draw() turns the painter, while zoneAt() turns the point back. The same
 * upright rectangle thus serves both, and cursorFor() translates the zone found into a cursor.
 */
#include "app/view/overlays/selectionframe.h"

#include <QIcon>
#include <QPainter>
#include <QPainterPath>
#include <QWidget>

namespace {

void drawGuides(QPainter& painter, const QRect& outline, double share)
{
    // The share is measured from both sides: a third of a width of 300 puts lines at 100 and 200.
    const int across = int(outline.width() * share), down = int(outline.height() * share);
    const int right = outline.x() + outline.width(), bottom = outline.y() + outline.height();
    for (const int x : {outline.x() + across, right - across})
        painter.drawLine(x, outline.y(), x, bottom);
    for (const int y : {outline.y() + down, bottom - down})
        painter.drawLine(outline.x(), y, right, y);
}

void drawAnchor(QPainter& painter, const QPoint& point)
{
    painter.drawRect(point.x() - 3, point.y() - 3, 6, 6);
}

}  // namespace

QTransform rotationAbout(const QPoint& centre, double angle)
{
    // Negative angles give the identity too.
    if (angle <= 0.1)
        return {};
    // The last call acts first on a point: the centre moves to the origin, the turn happens there,
    // and the centre moves back.
    return QTransform().translate(centre.x(), centre.y()).rotate(angle).translate(-centre.x(), -centre.y());
}

void SelectionFrame::draw(QPainter& painter, Guides guides, const QRect& darkened) const
{
    const QRect outline = rect.adjusted(0, 0, -1, -1);  // Qt draws rectangles a pixel larger
    painter.save();
    if (!darkened.isEmpty()) {
        QPainterPath outside;
        outside.addRect(darkened);
        // Under the path's default odd-even rule, the area covered by both shapes stays unfilled.
        // The polygon is mapped by hand because the painter is not turned yet, and darkened must
        // stay upright.
        outside.addPolygon(rotation.map(QPolygonF(QRectF(outline))));
        painter.fillPath(outside, QColor(0, 0, 0, 128));
    }
    painter.setTransform(rotation, true);
    painter.setBrush(Qt::NoBrush);
    // White dashes over a black line can be seen on any background.
    for (const QPen& pen : {QPen(Qt::black), QPen(Qt::white, 1, Qt::DashLine)}) {
        painter.setPen(pen);
        painter.drawRect(outline);
    }
    painter.setPen(Qt::white);
    // The small addition keeps int() from losing a pixel when a product lands just below a whole
    // number. The golden section puts lines at 381 and 619 for a width of 1000.
    if (guides != NoGuides)
        drawGuides(painter, outline, guides == Thirds ? 1.0 / 3 + 1e-9 : 1.618 / 4.236);

    painter.setPen(Qt::black);
    painter.setBrush(Qt::white);
    for (const int x : {rect.left(), rect.center().x(), rect.right()}) {
        drawAnchor(painter, {x, rect.top()});
        drawAnchor(painter, {x, rect.bottom()});
    }
    // The corners are done, so only the middles of the two sides remain.
    for (const int x : {rect.left(), rect.right()})
        drawAnchor(painter, {x, rect.center().y()});
    painter.restore();
}

SelectionFrame::Zone SelectionFrame::zoneAt(const QPoint& point, bool canRotate) const
{
    // A span from one point to another with 4 pixels added all round. Twice the same point gives a
    // square of 9 by 9.
    const auto near = [](const QPoint& from, const QPoint& to) {
        return QRect(from, to).adjusted(-4, -4, 4, 4);
    };
    const QPoint topLeft = rect.topLeft(), topRight = rect.topRight();
    const QPoint bottomLeft = rect.bottomLeft(), bottomRight = rect.bottomRight();
    const QPoint right(1, 0), down(0, 1);
    // The first match wins, so the order matters. Near a corner the point also lies in two edges
    // and perhaps inside, and the corner must come before them, as the edges must come before the
    // inside. The empty rectangle contains no point, which turns Around off.
    const std::pair<QRect, Zone> zones[] = {
        {near(topLeft, topLeft), TopLeft},
        {near(topRight, topRight), TopRight},
        {near(bottomLeft, bottomLeft), BottomLeft},
        {near(bottomRight, bottomRight), BottomRight},
        {near(topLeft, topRight + right), Top},
        {near(bottomLeft, bottomRight + right), Bottom},
        {near(topLeft, bottomLeft + down), Left},
        {near(topRight, bottomRight + down), Right},
        {rect, Inside},
        {canRotate ? rect.adjusted(-20, -20, 20, 20) : QRect(), Around},
    };
    // Turned back, the point can be tested against upright rectangles.
    const QPoint upright = rotation.inverted().map(point);
    for (const auto& [area, zone] : zones) {
        if (area.contains(upright))
            return zone;
    }
    return Outside;
}

QCursor SelectionFrame::cursorFor(Zone zone, const QWidget* view)
{
    // Indexed by Zone, so the order must match the enum. Around comes after the last entry and is
    // handled separately.
    static const Qt::CursorShape shapes[] = {
        Qt::ArrowCursor,     Qt::SizeHorCursor,   Qt::SizeHorCursor,   Qt::SizeVerCursor,   Qt::SizeVerCursor,
        Qt::SizeFDiagCursor, Qt::SizeBDiagCursor, Qt::SizeBDiagCursor, Qt::SizeFDiagCursor, Qt::SizeAllCursor,
    };
    if (zone != Around)
        return shapes[zone];
    return QCursor(QIcon("ICONS:rotate_cursor.svg").pixmap(view->window()->windowHandle(), {24, 24}));
}
