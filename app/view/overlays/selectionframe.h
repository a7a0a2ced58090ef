// A selection on the screen: its outline with handles and guides, and the parts that the mouse can take.
#pragma once

#include <QCursor>
#include <QRect>
#include <QTransform>

class QPainter;

// Clockwise, in degrees. What is hardly turned is not turned at all.
QTransform rotationAbout(const QPoint& centre, double angle);

struct SelectionFrame {
    enum Guides { NoGuides, Thirds, GoldenSection };
    enum Zone {
        Outside,
        Left,
        Right,
        Top,
        Bottom,
        TopLeft,
        TopRight,
        BottomLeft,
        BottomRight,
        Inside,
        Around
    };

    void draw(QPainter& painter, Guides guides, const QRect& darkened) const;  // all but the selection
    Zone zoneAt(const QPoint& point, bool canRotate) const;
    static QCursor cursorFor(Zone zone, const QWidget* view);

    QRect rect;  // the outline runs through its outermost pixels
    QTransform rotation;
};
